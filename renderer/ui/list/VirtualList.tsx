import { defaultRangeExtractor, measureElement, useVirtualizer } from "@tanstack/react-virtual";
import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useCallback,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import styles from "./VirtualList.module.css";

interface VirtualListProps<Item> {
  /** Its name for screen readers. */
  label: string;
  items: readonly Item[];
  /**
   * Tells an item from all others, also when the list has changed. Always the same function, as a
   * new one has all rows measured anew.
   */
  keyOf: (item: Item) => string;
  /** About how high a row is, in px; it may turn out otherwise. */
  rowHeight: number;
  /** How many rows out of view are drawn, too; few will do where rows are high. */
  overscan?: number;
  /** How much stays free below the last row, in px, and below the one that the keys have reached. */
  roomBelow?: number;
  /** Draws a row around one button, which takes the `tabIndex`. */
  renderRow: (item: Item, tabIndex: 0 | -1) => ReactNode;
}

/**
 * A list of any length, as high as its container: only the rows in view exist. It is one stop of the
 * Tab key, and the arrow keys go from row to row.
 */
export function VirtualList<Item>({
  label,
  items,
  keyOf,
  rowHeight,
  overscan = 12,
  roomBelow = 0,
  renderRow,
}: VirtualListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  const [currentKey, setCurrentKey] = useState<string | null>(null);
  const found = items.findIndex((item) => keyOf(item) === currentKey);
  const current = Math.max(found, 0);

  const getItemKey = useCallback((index: number) => keyOf(items[index] as Item), [items, keyOf]);
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    getItemKey,
    // The browser tells each height once it has laid out the page, still before it paints. Asked for as
    // the rows come, it would lay out the page again for each of them.
    measureElement: (row, entry, list) =>
      entry
        ? measureElement(row, entry, list)
        : (list.itemSizeCache.get(getItemKey(list.indexFromElement(row))) ?? rowHeight),
    paddingEnd: roomBelow,
    scrollPaddingEnd: roomBelow,
    // The row with the focus stays when it is scrolled out of view, else the focus would be lost.
    rangeExtractor: (range) => {
      const inView = defaultRangeExtractor(range);
      return inView.includes(current) ? inView : [...inView, current].sort((a, b) => a - b);
    },
    overscan,
    directDomUpdates: true,
  });

  function focusRow(index: number): void {
    const item = items[index];
    if (item === undefined) return;
    flushSync(() => setCurrentKey(keyOf(item)));
    // It may have another index by now, as this also draws a list that has just changed.
    const button = scroller.current?.querySelector<HTMLElement>('[tabindex="0"]');
    if (!button) return;
    rows.scrollToIndex(indexOf(button));
    button.focus({ preventScroll: true });
  }

  function handleKeyDown(event: KeyboardEvent): void {
    const last = items.length - 1;
    const next = { ArrowDown: current + 1, ArrowUp: current - 1, Home: 0, End: last }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    focusRow(next);
  }

  function handleFocus({ target }: FocusEvent<HTMLElement>): void {
    const item = items[indexOf(target)];
    if (item !== undefined) setCurrentKey(keyOf(item));
  }

  return (
    <div ref={scroller} className={styles.scroller}>
      <ul
        ref={rows.containerRef}
        className={styles.list}
        aria-label={label}
        onKeyDown={handleKeyDown}
        onFocus={handleFocus}
      >
        {rows.getVirtualItems().map(({ key, index }) => (
          <li
            key={key}
            ref={rows.measureElement}
            className={styles.row}
            data-index={index}
            aria-setsize={items.length}
            aria-posinset={index + 1}
          >
            {renderRow(items[index] as Item, index === current ? 0 : -1)}
          </li>
        ))}
      </ul>
    </div>
  );
}

/** Of the row that an element stands in. */
function indexOf(element: HTMLElement): number {
  return Number(element.closest<HTMLElement>("[data-index]")?.dataset.index);
}
