import { useLayoutEffect, useState } from "react";

/** In px from the window's corner. */
interface Edges {
  left: number;
  top: number;
  right: number;
  bottom: number;
  width: number;
  height: number;
}

/**
 * Where the first element that fits stands now, `null` while there is none. It may come late, grow, or
 * slide with its column, and is followed through all of that.
 */
export function useTargetEdges(selector: string): Edges | null {
  const [edges, setEdges] = useState<Edges | null>(null);
  useLayoutEffect(() => {
    let target: Element | null = null;
    let frame = 0;
    const sizes = new ResizeObserver(look);
    function look(): void {
      cancelAnimationFrame(frame);
      const found = document.querySelector(selector);
      if (found !== target) {
        sizes.disconnect();
        if (found) sizes.observe(found);
        target = found;
      }
      const next = found && readEdges(found);
      setEdges((shown) => (isSame(shown, next) ? shown : next));
      if (found && isSliding(found)) frame = requestAnimationFrame(look);
    }
    look();

    const page = new MutationObserver(look);
    page.observe(document.body, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ["data-tour"],
    });
    const listening = new AbortController();
    for (const type of ["resize", "transitionrun", "transitionend"]) {
      window.addEventListener(type, look, { signal: listening.signal });
    }
    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      page.disconnect();
      listening.abort();
    };
  }, [selector]);
  return edges;
}

function readEdges(element: Element): Edges {
  const { left, top, right, bottom, width, height } = element.getBoundingClientRect();
  return { left, top, right, bottom, width, height };
}

function isSame(a: Edges | null, b: Edges | null): boolean {
  if (!a || !b) return a === b;
  return a.left === b.left && a.top === b.top && a.right === b.right && a.bottom === b.bottom;
}

function isSliding(element: Element): boolean {
  return document
    .getAnimations()
    .some(
      ({ effect, playState }) =>
        playState === "running" &&
        effect instanceof KeyframeEffect &&
        effect.getComputedTiming().endTime !== Number.POSITIVE_INFINITY &&
        effect.target?.contains(element),
    );
}
