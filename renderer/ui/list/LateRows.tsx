import { Fragment, type ReactNode, useLayoutEffect, useRef, useState } from "react";

const ROWS_IN_BLOCK = 40;
/** In px: how far from the view a block is drawn already. */
const NEAR = 600;

interface LateRowsProps<Item> {
  items: readonly Item[];
  /** Exactly how high a row is, in px. */
  heightOf: (item: Item) => number;
  /** Draws an `<li>`. */
  renderRow: (item: Item) => ReactNode;
}

/**
 * The rows of a list that shares its scroller with others. They are drawn in blocks once they come
 * near the view, and stay from then on, so that nothing dragged or focused is taken away.
 */
export function LateRows<Item>({ items, heightOf, renderRow }: LateRowsProps<Item>) {
  const [drawn, setDrawn] = useState<ReadonlySet<number>>(new Set());
  const blocks = Array.from({ length: Math.ceil(items.length / ROWS_IN_BLOCK) }, (_, i) =>
    items.slice(i * ROWS_IN_BLOCK, (i + 1) * ROWS_IN_BLOCK),
  );
  return blocks.map((block, i) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: a block is a place, whatever rows it holds
    if (drawn.has(i)) return <Fragment key={`rows ${i}`}>{block.map(renderRow)}</Fragment>;
    if (i > 0 && !drawn.has(i - 1)) return null; // stands in the gap before it
    const next = blocks.findIndex((_, other) => other > i && drawn.has(other));
    const missing = blocks.slice(i, next < 0 ? undefined : next);
    return (
      <Gap
        // biome-ignore lint/suspicious/noArrayIndexKey: so is a gap
        key={`gap ${i}-${next}`}
        heights={missing.map((rows) => rows.reduce((sum, item) => sum + heightOf(item), 0))}
        onNear={(near) => setDrawn((before) => new Set([...before, ...near.map((n) => i + n)]))}
      />
    );
  });
}

interface GapProps {
  /** Of each block that is still to come. */
  heights: number[];
  /** Is told which of them have come near the view. */
  onNear: (blocks: number[]) => void;
}

/** Stands for all blocks between two drawn ones, as the browser looks after each gap at every picture. */
function Gap({ heights, onNear }: GapProps) {
  const gap = useRef<HTMLLIElement>(null);
  const latest = useRef({ heights, onNear });
  useLayoutEffect(() => {
    latest.current = { heights, onNear };
  });
  useLayoutEffect(() => {
    const element = gap.current;
    if (!element) return;
    const tellNear = () => {
      let { top } = element.getBoundingClientRect();
      const near = latest.current.heights.flatMap((height, i) => {
        const start = top;
        top += height;
        return top >= -NEAR && start <= window.innerHeight + NEAR ? [i] : [];
      });
      if (near.length > 0) latest.current.onNear(near);
      return near.length > 0;
    };
    // What is in view has to stand there with the first picture, before any observer tells.
    if (tellNear()) return;
    const margin = `${NEAR - 1}px`;
    const observer = new IntersectionObserver(tellNear, {
      rootMargin: margin,
      scrollMargin: margin,
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  const height = heights.reduce((sum, one) => sum + one, 0);
  return <li ref={gap} style={{ height }} aria-hidden="true" />;
}
