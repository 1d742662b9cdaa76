const VALID_PLACEMENTS = ["below", "above", "right", "left"] as const;
export type TipPlacement = (typeof VALID_PLACEMENTS)[number];

/** A target's box in the window, as `getBoundingClientRect` gives it. */
export type Box = Pick<DOMRect, "left" | "right" | "top" | "bottom">;

interface Size {
  width: number;
  height: number;
}

/** Between the target's box and the tip. */
const TIP_OFFSET = 8;
/** What always stays free between the tip and the window's edge. */
const WINDOW_MARGIN = 8;
/** So much room a side needs; most tips are smaller. */
const ASSUMED_SIZE: Size = { width: 200, height: 30 };

const OPPOSITE: Record<TipPlacement, TipPlacement> = {
  below: "above",
  above: "below",
  right: "left",
  left: "right",
};

export function isTipPlacement(value: unknown): value is TipPlacement {
  return (VALID_PLACEMENTS as readonly unknown[]).includes(value);
}

/** The side of the target with room for a tip: the preferred one, its opposite, below, or above. */
export function choosePlacement(
  target: Box,
  page: Size,
  preferred: TipPlacement | null,
): TipPlacement {
  const fits: Record<TipPlacement, boolean> = {
    below: target.bottom + TIP_OFFSET + ASSUMED_SIZE.height < page.height,
    above: target.top - TIP_OFFSET - ASSUMED_SIZE.height > 0,
    right: target.right + TIP_OFFSET + ASSUMED_SIZE.width < page.width,
    left: target.left - TIP_OFFSET - ASSUMED_SIZE.width > 0,
  };
  const wanted = preferred ? [preferred, OPPOSITE[preferred]] : [];
  return [...wanted, "below" as const].find((placement) => fits[placement]) ?? "above";
}

/** Where the tip stands, and how wide it may be before its text is cut. */
export function placeTip(
  target: Box,
  tip: Size,
  page: Size,
  placement: TipPlacement,
): { left: number; top: number; maxWidth: number } {
  const inPage = (start: number, length: number, end: number) =>
    Math.max(WINDOW_MARGIN, Math.min(start, end - WINDOW_MARGIN - length));

  if (placement === "below" || placement === "above") {
    const maxWidth = page.width - 2 * WINDOW_MARGIN;
    const width = Math.min(tip.width, maxWidth);
    const top =
      placement === "below" ? target.bottom + TIP_OFFSET : target.top - TIP_OFFSET - tip.height;
    return {
      left: inPage((target.left + target.right - width) / 2, width, page.width),
      top: inPage(top, tip.height, page.height),
      maxWidth,
    };
  }

  const top = inPage((target.top + target.bottom - tip.height) / 2, tip.height, page.height);
  if (placement === "right") {
    const left = target.right + TIP_OFFSET;
    return { left, top, maxWidth: page.width - WINDOW_MARGIN - left };
  }
  const maxWidth = target.left - TIP_OFFSET - WINDOW_MARGIN;
  return { left: target.left - TIP_OFFSET - Math.min(tip.width, maxWidth), top, maxWidth };
}
