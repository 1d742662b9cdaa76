import { type ReactNode, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { defaultFilter, rankItems } from "./default-filter";
import { Modal } from "./Modal";
import { keepFocusInField, PickerField } from "./PickerField";
import styles from "./SuggestModal.module.css";

const ROW_HEIGHT = 56;
const VISIBLE_ROWS = 10;
/** So many more are drawn above and below, for whoever turns the wheel. */
const SPARE_ROWS = 4;

interface SuggestModalProps<Item> {
  open: boolean;
  /** The field's, and the dialog's name for screen readers. */
  placeholder?: string;
  items: readonly Item[];
  getLabel: (item: Item) => string;
  getDescription?: (item: Item) => string;
  /** Tells an item from all others. */
  getKey: (item: Item) => string;
  /** Whether an item answers what is typed, or how well; 0 drops it. Always the same function. */
  filter?: (query: string, item: Item) => number | boolean;
  onPick: (item: Item) => void;
  onClose: () => void;
  emptyText?: string;
  renderRow?: (item: Item, isSelected: boolean, query: string) => ReactNode;
}

/** A field above the list of what it finds, from which a person picks one with the keys or the mouse. */
export function SuggestModal<Item>({ open, ...props }: SuggestModalProps<Item>) {
  return open && <Suggestions {...props} />;
}

function Suggestions<Item>({
  placeholder,
  items,
  getLabel,
  getDescription,
  getKey,
  filter,
  onPick,
  onClose,
  emptyText = "No matches",
  renderRow,
}: Omit<SuggestModalProps<Item>, "open">) {
  const [query, setQuery] = useState("");
  const [selected, setSelected] = useState(0);
  const listId = useId();
  const results = useMemo(
    () =>
      rankItems(items, (item) =>
        filter ? filter(query, item) : defaultFilter(query, item, getLabel),
      ),
    [items, query, filter, getLabel],
  );
  const last = Math.max(results.length - 1, 0);
  if (selected > last) setSelected(last);

  const scrollerRef = useRef<HTMLDivElement>(null);
  const [scrollTop, setScrollTop] = useState(0);
  useLayoutEffect(() => {
    const scroller = scrollerRef.current;
    if (!scroller || results.length === 0) return;
    scrollToRow(scroller, selected);
    setScrollTop(scroller.scrollTop); // at once, so that no picture lacks its rows
  }, [results, selected]);
  const first = Math.max(Math.floor(scrollTop / ROW_HEIGHT) - SPARE_ROWS, 0);
  const drawn = results.slice(first, first + VISIBLE_ROWS + 2 * SPARE_ROWS);

  function pick(item: Item): void {
    onPick(item);
    onClose();
  }

  function hearKey(event: KeyboardEvent): void {
    const item = results[selected];
    if (item === undefined) return;
    if (event.key === "Enter") pick(item);
    else if (event.key === "ArrowDown") setSelected(selected === last ? 0 : selected + 1);
    else if (event.key === "ArrowUp") setSelected(selected === 0 ? last : selected - 1);
    else return;
    event.preventDefault();
  }

  return (
    <Modal
      open
      onClose={onClose}
      ariaLabel={placeholder ?? "Suggest"}
      topPad="18vh"
      onKeyDown={hearKey}
    >
      <PickerField
        placeholder={placeholder ?? "Type to search…"}
        query={query}
        onChange={setQuery}
        listId={listId}
        current={results.length > 0 ? selected : null}
        className={styles.field}
      />
      {results.length === 0 && <p className={styles.empty}>{emptyText}</p>}
      <div
        ref={scrollerRef}
        id={listId}
        className={styles.scroller}
        role="listbox"
        tabIndex={-1}
        aria-label={placeholder ?? "Suggest"}
        onMouseDown={keepFocusInField}
        onScroll={(event) => setScrollTop(event.currentTarget.scrollTop)}
      >
        <div className={styles.list} style={{ height: results.length * ROW_HEIGHT }}>
          {drawn.map((item, i) => {
            const index = first + i;
            return (
              <button
                key={getKey(item)}
                type="button"
                id={`${listId}-${index}`}
                className={styles.row}
                role="option"
                tabIndex={-1}
                aria-selected={index === selected}
                aria-setsize={results.length}
                aria-posinset={index + 1}
                style={{ top: index * ROW_HEIGHT, height: ROW_HEIGHT }}
                onPointerMove={() => setSelected(index)}
                onClick={() => pick(item)}
              >
                {renderRow ? (
                  renderRow(item, index === selected, query)
                ) : (
                  <SuggestText label={getLabel(item)} description={getDescription?.(item)} />
                )}
              </button>
            );
          })}
        </div>
      </div>
    </Modal>
  );
}

interface SuggestTextProps {
  label: string;
  description?: string;
}

/** A row's label above its description. */
export function SuggestText({ label, description }: SuggestTextProps) {
  return (
    <span className={styles.text}>
      <span className={styles.label}>{label}</span>
      {description && <span className={styles.description}>{description}</span>}
    </span>
  );
}

/** Brings a row into view, no further than it must. */
function scrollToRow(scroller: HTMLElement, index: number): void {
  const top = index * ROW_HEIGHT;
  const lowest = top + ROW_HEIGHT - scroller.clientHeight;
  scroller.scrollTop = Math.min(Math.max(scroller.scrollTop, lowest), top);
}
