/** Where the card of a step stands, in px from the window's corner: in its middle without a target. */
export type CardPlace = { left: number; top: number } | "center";

const CARD_WIDTH = 320;
/** Taken as given: the real one is not measured. */
const CARD_HEIGHT = 220;
const GAP = 16;
const MARGIN = 20;

type Edges = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

/** Beside what the step lights, on the side that has the most room. */
export function calculateTooltipPosition(
  target: Edges | null,
  { innerWidth, innerHeight }: Pick<Window, "innerWidth" | "innerHeight">,
): CardPlace {
  if (!target) return "center";
  const { left, top } = standBeside(target, innerWidth, innerHeight);
  // The far edge goes last: in a window that is too small for both, its margin counts.
  return {
    left: Math.min(Math.max(left, MARGIN), innerWidth - MARGIN - CARD_WIDTH),
    top: Math.min(Math.max(top, MARGIN), innerHeight - MARGIN - CARD_HEIGHT),
  };
}

function standBeside({ left, top, right, bottom }: Edges, width: number, height: number) {
  if (left < width / 3) return { left: right + GAP, top };
  if (right > width * 0.67) return { left: left - GAP - CARD_WIDTH, top };
  const center = (left + right - CARD_WIDTH) / 2;
  if (top < height / 2) return { left: center, top: bottom + GAP };
  return { left: center, top: top - GAP - CARD_HEIGHT };
}
