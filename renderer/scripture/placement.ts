export interface Size {
  width: number;
  height: number;
}

/** The edges of something in the window, in px. */
interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export type AnchorRect = Pick<DOMRect, "top" | "bottom" | "left" | "width">;

export interface Corner {
  left: number;
  top: number;
}

const BAR_GAP = 8;
const BAR_MARGIN = 8;

/** A bar of actions stands above its anchor, or below it where there is no room. */
export function placeActionBar(
  anchor: AnchorRect,
  bar: Size,
  windowWidth: number,
  ceiling = 0,
): Corner {
  const fitsAbove = anchor.top - ceiling >= bar.height + BAR_GAP + BAR_MARGIN;
  const top = fitsAbove ? anchor.top - bar.height - BAR_GAP : anchor.bottom + BAR_GAP;
  const centred = anchor.left + anchor.width / 2 - bar.width / 2;
  const rightmost = windowWidth - bar.width - BAR_MARGIN;
  return { left: Math.max(BAR_MARGIN, Math.min(centred, rightmost)), top };
}

const MENU_GAP = 6;
const VIEWPORT_MARGIN = 6;

/** A menu hangs below its button, its right edge under the button's, or above it at the lower edge. */
export function placeBelowButton(button: Omit<Box, "left">, menu: Size, window: Size): Corner {
  const below = button.bottom + MENU_GAP;
  const fitsBelow = below + menu.height + VIEWPORT_MARGIN <= window.height;
  const top = fitsBelow ? below : button.top - menu.height - MENU_GAP;
  const left = Math.max(VIEWPORT_MARGIN, button.right - menu.width);
  return { left: Math.min(left, window.width - menu.width - VIEWPORT_MARGIN), top };
}

/** Right of its badge and centred on it, as far as the window allows. */
export function placeBesideBadge(badge: Box, list: Size, window: Size): Corner {
  const centred = (badge.top + badge.bottom - list.height) / 2;
  const right = badge.right + VIEWPORT_MARGIN;
  const fitsRight = right + list.width + VIEWPORT_MARGIN <= window.width;
  return {
    left: fitsRight ? right : Math.max(VIEWPORT_MARGIN, badge.left - list.width - VIEWPORT_MARGIN),
    top: Math.max(
      VIEWPORT_MARGIN,
      Math.min(centred, window.height - list.height - VIEWPORT_MARGIN),
    ),
  };
}
