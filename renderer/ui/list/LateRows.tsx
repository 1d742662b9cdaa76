import { type ReactNode, useLayoutEffect, useRef, useState } from "react";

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
  const blocks = Array.from({ length: Math.ceil(items.length / ROWS_IN_BLOCK) }, (_, i) =>
    items.slice(i * ROWS_IN_BLOCK, (i + 1) * ROWS_IN_BLOCK),
  );
  return blocks.map((block, i) => (
    <Block
      // biome-ignore lint/suspicious/noArrayIndexKey: a block is a place, whatever rows it holds
      key={i}
      height={block.reduce((height, item) => height + heightOf(item), 0)}
      drawRows={() => block.map(renderRow)}
    />
  ));
}

interface BlockProps {
  height: number;
  drawRows: () => ReactNode;
}

function Block({ height, drawRows }: BlockProps) {
  const gap = useRef<HTMLLIElement>(null);
  const [isNear, setIsNear] = useState(false);
  useLayoutEffect(() => {
    if (!gap.current) return;
    // What is in view has to stand there with the first picture, before any observer tells.
    const { top, bottom } = gap.current.getBoundingClientRect();
    if (bottom > -NEAR && top < window.innerHeight + NEAR) return setIsNear(true);
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        observer.disconnect();
        setIsNear(true);
      },
      { scrollMargin: `${NEAR}px` },
    );
    observer.observe(gap.current);
    return () => observer.disconnect();
  }, []);
  return isNear ? drawRows() : <li ref={gap} style={{ height }} aria-hidden="true" />;
}
