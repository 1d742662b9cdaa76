/*
 * Draws the entries of a folder as a list box and turns clicks and keys into a new selection. The
 * selection and the sorting belong to the parent: this hands up what they should become and draws
 * what comes back. The focus stays on the list, and the current row is made known by its id, so
 * rows can come and go while scrolling without the keyboard being lost. Only the letters of a name
 * being typed are kept here.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, type MouseEvent, type RefObject, useEffect, useRef } from "react";
import type { FolderEntry } from "../file-dialogs/records";
import {
  type Column,
  extendTo,
  findTyped,
  formatDate,
  formatSize,
  type Selection,
  type Sorting,
  selectOnly,
  toggle,
} from "./entries";
import styles from "./FileList.module.css";
import { FileIcon, FolderIcon } from "./icons";
import { isPathBeginning } from "./PathBar";

/**
 * Rows are placed by this number without being measured, and the paging keys count with it.
 */
const ROW_HEIGHT = 28;
/** Letters typed with shorter pauses make one name. */
const TYPING_PAUSE_MS = 800;

interface FileListProps {
  ref: RefObject<HTMLDivElement | null>;
  /** Names the folder for those who don't see it. */
  label: string;
  /** The folders first. */
  entries: FolderEntry[];
  /** Where only folders can be chosen, the files still tell what is there. */
  canSelectFiles: boolean;
  canSelectSeveral: boolean;
  selection: Selection;
  onSelect: (selection: Selection) => void;
  /** A double click. */
  onOpen: (entry: FolderEntry) => void;
  onEnter: () => void;
  sorting: Sorting;
  onSort: (sorting: Sorting) => void;
}

/** What is in a folder. Only the rows in view are drawn, so it may be thousands of files. */
export function FileList(props: FileListProps) {
  const { ref, entries, canSelectFiles, canSelectSeveral, selection, onSelect } = props;
  // As the folders come first, these are the beginning of `entries`, and an index means the same
  // row in both. With two folders and three files, rows 0 and 1 can be selected and row 2 finds
  // nothing. Another order would select the wrong rows.
  const selectable = canSelectFiles ? entries : entries.filter(({ isFolder }) => isFolder);
  // -1 where nothing is current or the filter hides it.
  const current = entries.findIndex(({ name }) => name === selection.current);
  // A ref, as a typed letter by itself changes nothing that is drawn.
  const typed = useRef({ text: "", at: 0 });
  const virtualizer = useVirtualizer({
    count: entries.length,
    getScrollElement: () => ref.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 8,
  });

  useEffect(() => {
    if (current >= 0) virtualizer.scrollToIndex(current);
  }, [current, virtualizer]);

  function select(index: number, isRange: boolean): void {
    const entry = selectable[index];
    // Meets a click on a file where only folders count, and any key in an empty list, where the
    // last index is -1.
    if (!entry) return;
    if (isRange && canSelectSeveral) onSelect(extendTo(selection, selectable, index));
    else onSelect(selectOnly(entry.name));
  }

  function handleClick(event: MouseEvent, index: number): void {
    const entry = selectable[index];
    // Where just one entry can be chosen, a click with Ctrl counts as a plain click.
    const isAdded = canSelectSeveral && (event.ctrlKey || event.metaKey);
    if (entry && isAdded) onSelect(toggle(selection, entry.name));
    else select(index, event.shiftKey);
  }

  function handleKey(event: KeyboardEvent<HTMLDivElement>): void {
    // Leaves combinations to the dialog, where Alt and the up arrow lead to the folder above.
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    if (isPathBeginning(event.key)) return; // for the dialog
    const target = findTarget(event);
    // A held Enter would open a folder and then go on to act in the next one.
    if (event.key === "Enter" && !event.repeat) props.onEnter();
    else if (target !== null) select(target, event.shiftKey);
    else return;
    // Otherwise the arrow and paging keys would scroll the rows as well.
    event.preventDefault();
  }

  /** The row that a key leads to, `null` for a key that leads nowhere. */
  function findTarget({ key, timeStamp }: KeyboardEvent): number | null {
    const last = selectable.length - 1;
    // One row less than fits, so that a row stays in view as a landmark: 280 pixels hold 10 rows,
    // and a page moves by 9.
    const page = Math.floor((ref.current?.clientHeight ?? 0) / ROW_HEIGHT) - 1;
    switch (key) {
      case "ArrowDown":
        return Math.min(current + 1, last);
      case "ArrowUp":
        // With no current row, this begins at the end, as the down arrow begins at the top.
        return current < 0 ? last : Math.max(current - 1, 0);
      case "PageDown":
        return Math.min(current + page, last);
      case "PageUp":
        return Math.max(current - page, 0);
      case "Home":
        return 0;
      case "End":
        return last;
      default:
        // Keys that write something have a name of one character, others are called "Shift" or
        // "Tab". `Array.from` counts a character outside the basic plane as one, where `length`
        // gives 2.
        return Array.from(key).length === 1
          ? findTyped(selectable, addTyped(key, timeStamp), current)
          : null;
    }
  }

  /** Counts the pause by when the keys were pressed, as a busy page hears of them late. */
  function addTyped(letter: string, pressedAt: number): string {
    // "s" at 1000 and "e" at 1500 make "se". A letter at 2300 comes exactly 800 later and begins a
    // new name.
    const goesOn = pressedAt - typed.current.at < TYPING_PAUSE_MS;
    typed.current = { text: (goesOn ? typed.current.text : "") + letter, at: pressedAt };
    return typed.current.text;
  }

  return (
    <div className={styles.list}>
      <Headings sorting={props.sorting} onSort={props.onSort} />
      <div
        ref={ref}
        className={styles.rows}
        role="listbox"
        aria-label={props.label}
        aria-multiselectable={canSelectSeveral}
        aria-activedescendant={current < 0 ? undefined : rowId(current)}
        tabIndex={0}
        onKeyDown={handleKey}
      >
        <div style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => {
            const entry = entries[index];
            if (!entry) return null;
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the list has the focus and takes the keys
              // biome-ignore lint/a11y/useFocusableInteractive: as above
              <div
                key={entry.name}
                id={rowId(index)}
                className={index === current ? `${styles.row} ${styles.current}` : styles.row}
                style={{ transform: `translateY(${start}px)` }}
                role="option"
                aria-label={entry.name}
                aria-selected={selection.names.has(entry.name)}
                aria-disabled={index >= selectable.length}
                aria-posinset={index + 1}
                aria-setsize={entries.length}
                onClick={(event) => handleClick(event, index)}
                onDoubleClick={() => props.onOpen(entry)}
              >
                {entry.isFolder ? <FolderIcon /> : <FileIcon />}
                <span title={entry.name}>{entry.name}</span>
                <span>{formatDate(entry.modifiedAt)}</span>
                <span>{entry.isFolder ? "" : formatSize(entry.size)}</span>
              </div>
            );
          })}
        </div>
      </div>
    </div>
  );
}

/**
 * The row and `aria-activedescendant` must agree on this id, or a screen reader won't learn which
 * row is current.
 */
function rowId(index: number): string {
  return `entry-${index}`;
}

const COLUMNS: [Column, string][] = [
  ["name", "Name"],
  ["modifiedAt", "Modified"],
  ["size", "Size"],
];

function Headings({ sorting, onSort }: Pick<FileListProps, "sorting" | "onSort">) {
  return (
    <div className={styles.headings}>
      {COLUMNS.map(([column, label]) => {
        // `isDescending` below is what a click will ask for, while the arrow shows the order that
        // holds now. A first click on "Size" sorts downwards and a second one upwards.
        const isSorted = column === sorting.column;
        // The newest and the largest come first, names from A to Z.
        const isDescending = isSorted ? !sorting.isDescending : column !== "name";
        return (
          <button
            key={column}
            type="button"
            aria-pressed={isSorted}
            onClick={() => onSort({ column, isDescending })}
          >
            {label}
            {isSorted && (sorting.isDescending ? " ↓" : " ↑")}
          </button>
        );
      })}
    </div>
  );
}
