const MAX_VISIBLE = 6;
export const ROW_HEIGHT = 52;
export const POPOVER_WIDTH = 360;

const LIST_HEIGHT = MAX_VISIBLE * ROW_HEIGHT;
/** From the caret's lower edge to a menu below it, and to one above its line. */
const GAP_BELOW = 12;
const GAP_ABOVE = 24;
const SCREEN_MARGIN = 8;

export interface MenuPlace {
  left: number;
  /** One below the caret begins there, */
  top?: number;
  /** and one above ends there: a short one keeps to the caret, too. */
  bottom?: number;
  maxHeight: number;
}

/**
 * Where the menu stands: below the caret, or above it where there is no room. The caret is told by its
 * left and its lower edge.
 */
export function placeSlashMenu(
  { x, y }: { x: number; y: number },
  window: { width: number; height: number },
): MenuPlace {
  const left = Math.max(Math.min(x, window.width - POPOVER_WIDTH - SCREEN_MARGIN), SCREEN_MARGIN);
  const isRoomBelow = window.height - y >= LIST_HEIGHT + GAP_ABOVE;
  const heightBelow = window.height - y - GAP_BELOW - SCREEN_MARGIN;
  const heightAbove = y - GAP_ABOVE - SCREEN_MARGIN;
  return isRoomBelow || heightBelow > heightAbove
    ? { left, top: y + GAP_BELOW, maxHeight: Math.min(LIST_HEIGHT, heightBelow) }
    : {
        left,
        bottom: window.height - y + GAP_ABOVE,
        maxHeight: Math.min(LIST_HEIGHT, heightAbove),
      };
}
