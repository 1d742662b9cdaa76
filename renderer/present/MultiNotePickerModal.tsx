import { useId, useMemo, useState } from "react";
import type { StudyTreeNode } from "../../shared/study";
import { prepareNotes, type RankedEntry, rankEntries } from "../dialogs/fuzzy-match";
import { PickerField } from "../dialogs/PickerField";
import { PickerList } from "../dialogs/PickerList";
import { useFuzzyListNav } from "../dialogs/useFuzzyListNav";
import { toRoman } from "../ui/roman";
import styles from "./MultiNotePickerModal.module.css";
import { PresentFrame } from "./PresentFrame";

const ROW_HEIGHT = 52;

interface MultiNotePickerProps {
  /** The study's notes. */
  files: readonly StudyTreeNode[];
  /** The dialog's name. */
  title: string;
  submitLabel: string | ((count: number) => string);
  /** The paths of the notes that are ticked at first, in their order. */
  initialSelection?: readonly string[];
  /** Gets the ticked notes' paths in the order of the ticks, one at least. */
  onSubmit: (paths: string[]) => void;
  onCancel: () => void;
}

/** Asks for notes in an order: that in which they are ticked. */
export function MultiNotePickerModal({ open, ...props }: MultiNotePickerProps & { open: boolean }) {
  return open && <MultiNotePicker {...props} />;
}

function MultiNotePicker({
  files,
  title,
  submitLabel,
  initialSelection = [],
  onSubmit,
  onCancel,
}: MultiNotePickerProps) {
  const [query, setQuery] = useState("");
  const [selection, setSelection] = useState<readonly string[]>(initialSelection);
  const listId = useId();
  const notes = useMemo(() => prepareNotes(files), [files]);
  const rows = useMemo(() => rankEntries(notes, query), [notes, query]);
  const toggle = ({ entry: { path } }: RankedEntry<StudyTreeNode>) =>
    setSelection((ticked) =>
      ticked.includes(path) ? ticked.filter((other) => other !== path) : [...ticked, path],
    );
  const { cursor, setCursor, commitSelected, hearKey } = useFuzzyListNav(rows, toggle);

  function submit(): void {
    if (selection.length > 0) onSubmit([...selection]);
  }

  /** In the field Enter ticks and Space is a letter. Elsewhere Space ticks and Enter goes on. */
  function hearDialogKey(event: KeyboardEvent): void {
    const { key, target, repeat } = event;
    const isInField = target instanceof HTMLInputElement;
    const isTicking = isInField ? key === "Enter" : key === " ";
    if (!isTicking && key !== "Enter") {
      hearKey(event);
      return;
    }
    event.preventDefault();
    if (repeat) return; // a key that is held would tick and untick
    if (isTicking) commitSelected();
    else submit();
  }

  return (
    <PresentFrame
      caption={title}
      heading="Tick notes in the order they should play."
      size="wide"
      onCancel={onCancel}
      onKeyDown={hearDialogKey}
    >
      <PickerField
        placeholder="Search notes…"
        query={query}
        onChange={setQuery}
        listId={listId}
        current={rows.length > 0 ? cursor : null}
        className={styles.field}
      />
      <div className={styles.area}>
        <PickerList
          id={listId}
          label="Notes"
          items={rows}
          getKey={({ entry }) => entry.path}
          rowHeight={ROW_HEIGHT}
          cursor={cursor}
          onMoveCursor={setCursor}
          onPick={toggle}
          renderRow={(row) => (
            <MarginaliaRow row={row} order={selection.indexOf(row.entry.path) + 1} />
          )}
          emptyText={query === "" ? "No notes to pick from yet." : `No notes match "${query}".`}
          className={styles.list}
        />
      </div>
      <footer className={styles.footer}>
        <span className={styles.hints}>
          <kbd>↑↓</kbd> move{"\u00a0\u00a0·\u00a0\u00a0"}
          <kbd>↵</kbd> tick{"\u00a0\u00a0·\u00a0\u00a0"}
          <kbd>esc</kbd> close
        </span>
        <button
          type="button"
          className={styles.submit}
          disabled={selection.length === 0}
          onClick={submit}
        >
          {typeof submitLabel === "string" ? submitLabel : submitLabel(selection.length)}{" "}
          <span className={styles.arrow} aria-hidden="true">
            →
          </span>
        </button>
      </footer>
    </PresentFrame>
  );
}

interface MarginaliaRowProps {
  row: RankedEntry<StudyTreeNode>;
  /** The note's place in the deck, from 1; 0 when it isn't ticked. */
  order: number;
}

/** A note with its place in the margin. */
function MarginaliaRow({ row, order }: MarginaliaRowProps) {
  return (
    <span className={styles.row} data-ticked={order > 0 || undefined}>
      <span className={styles.mark} aria-hidden="true">
        {order > 0 ? <i key={order}>{toRoman(order)}</i> : <span className={styles.ring} />}
      </span>
      <span className={styles.text}>
        <span className={`qm-one-line ${styles.label}`}>{row.label}</span>
        <span className={`qm-one-line ${styles.folder}`}>{row.folder || "vault root"}</span>
      </span>
      {order > 0 && <span className={styles.place}>slide {order}</span>}
    </span>
  );
}
