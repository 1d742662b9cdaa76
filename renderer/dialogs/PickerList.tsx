import {
  Fragment,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { keepFocusInField } from "./PickerField";
import styles from "./PickerList.module.css";

/** So many more are drawn above and below for whoever turns the wheel, once the list has moved. */
const SPARE_ROWS = 4;

interface PickerListProps<Item> {
  /** The `listId` of the field above. */
  id: string;
  /** Its name for screen readers. */
  label: string;
  items: readonly Item[];
  /** Tells an item from all others. */
  getKey: (item: Item) => string;
  /** In px, the same for all. */
  rowHeight: number;
  /** The row that Enter picks. */
  cursor: number;
  onMoveCursor: (index: number) => void;
  onPick: (item: Item) => void;
  renderRow: (item: Item, isSelected: boolean) => ReactNode;
  /** Stands in place of the rows when there are none. */
  emptyText: string;
  /** Limits the height. */
  className?: string;
}

/** What a dialog offers to pick from. Only the rows in view exist. */
export function PickerList<Item>({
  id,
  label,
  items,
  getKey,
  rowHeight,
  cursor,
  onMoveCursor,
  onPick,
  renderRow,
  emptyText,
  className = "",
}: PickerListProps<Item>) {
  const scrollerRef = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ top: 0, height: 0 });
  const look = useCallback(() => {
    const { scrollTop: top = 0, clientHeight: height = 0 } = scrollerRef.current ?? {};
    setView((view) => (view.top === top && view.height === height ? view : { top, height }));
  }, []);
  useLayoutEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller || items.length === 0) return;
    // No further than it must.
    const top = cursor * rowHeight;
    const lowest = top + rowHeight - scroller.clientHeight;
    scroller.scrollTop = Math.min(Math.max(scroller.scrollTop, lowest), top);
    look(); // at once, so that no picture lacks its rows
  }, [items, cursor, rowHeight, look]);
  useEffect(() => {
    window.addEventListener("resize", look);
    return () => window.removeEventListener("resize", look);
  }, [look]);
  // Each costs time at every letter typed.
  const spareRows = view.top > 0 ? SPARE_ROWS : 0;
  const first = Math.max(Math.floor(view.top / rowHeight) - spareRows, 0);
  const end = Math.ceil((view.top + view.height) / rowHeight) + spareRows;
  const drawn = items.slice(first, end);

  return (
    <>
      {items.length === 0 && <p className={styles.empty}>{emptyText}</p>}
      <div
        ref={scrollerRef}
        id={id}
        className={`${styles.scroller} ${className}`}
        role="listbox"
        tabIndex={-1}
        aria-label={label}
        onMouseDown={keepFocusInField}
        onScroll={look}
      >
        <div className={styles.list} style={{ height: items.length * rowHeight }}>
          {drawn.map((item, i) => {
            const index = first + i;
            return (
              <button
                key={index} // the row stays when a letter brings another item into it
                type="button"
                id={`${id}-${index}`}
                className={styles.row}
                role="option"
                tabIndex={-1}
                aria-selected={index === cursor}
                aria-setsize={items.length}
                aria-posinset={index + 1}
                style={{ top: index * rowHeight, height: rowHeight }}
                onPointerMove={() => onMoveCursor(index)}
                onClick={() => onPick(item)}
              >
                <Fragment key={getKey(item)}>{renderRow(item, index === cursor)}</Fragment>
              </button>
            );
          })}
        </div>
      </div>
    </>
  );
}
