/** The card's gap to its reference, in px, and its distance from the window's edges. */
const POPOVER_OFFSET = 8;
const MARGIN = 8;
export const POPOVER_WIDTH = 360;
/** What it needs below its reference, else it stands above. */
const POPOVER_HEIGHT = 200;

const TOOLTIP_GAP = 6;
/** What a word's tooltip keeps free to its right. */
const TOOLTIP_ROOM = 320;

type Edges = Pick<DOMRect, "left" | "top" | "bottom">;

interface Size {
  width: number;
  height: number;
}

interface CardPlace {
  left: number;
  top: number;
  /** Whether the card stands above its reference, at the lower end of its room. */
  isAbove: boolean;
  /** What the card can take. */
  height: number;
}

export function computePosition(reference: Edges, window: Size): CardPlace {
  const left = Math.max(MARGIN, Math.min(reference.left, window.width - POPOVER_WIDTH - MARGIN));
  const below = reference.bottom + POPOVER_OFFSET;
  if (below + POPOVER_HEIGHT <= window.height) {
    return { left, top: below, isAbove: false, height: window.height - below - MARGIN };
  }
  return { left, top: MARGIN, isAbove: true, height: reference.top - POPOVER_OFFSET - MARGIN };
}

/**
 * A tooltip hangs below its word, or stands above it where it would run out of the window. Where both
 * sides are too low for it, it takes the higher one, and no more than that has.
 */
export function placeTooltip(word: Edges, height: number, window: Size) {
  const left = Math.max(MARGIN, Math.min(word.left, window.width - TOOLTIP_ROOM));
  const below = word.bottom + TOOLTIP_GAP;
  const roomBelow = window.height - MARGIN - below;
  const roomAbove = word.top - TOOLTIP_GAP - MARGIN;
  if (height <= roomBelow || roomAbove <= roomBelow) return { left, top: below, room: roomBelow };
  return { left, top: word.top - TOOLTIP_GAP - Math.min(height, roomAbove), room: roomAbove };
}
