import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { VerseRef } from "../../shared/bible/records";
import { formatVerseSpec } from "../../shared/bible/verse-texts";
import { nameKey } from "../../shared/name-key";
import type { TopicFolder } from "../notes/topics";
import { PlusIcon } from "../ui/icons";
import styles from "./AddToTopicPicker.module.css";
import { Modal } from "./Modal";
import { keepFocusInField, PickerField } from "./PickerField";

/** Where a new note about a verse goes. */
export type TopicChoice =
  | { kind: "topic"; topicName: string; topicPath: string }
  | { kind: "new-topic"; topicName: string }
  /** Into the study's own folder, under no topic. */
  | { kind: "root" };

interface AddToTopicPickerProps {
  verseRef: VerseRef;
  topics: readonly TopicFolder[];
  onCancel: () => void;
  /** Until it has ended nothing else can be chosen. */
  onSelect: (choice: TopicChoice) => Promise<void>;
}

/** Asks for the topic of a new note about a verse: one that there is, or a new one by its name. */
export function AddToTopicPicker({ verseRef, topics, onCancel, onSelect }: AddToTopicPickerProps) {
  const [query, setQuery] = useState("");
  const [cursor, setCursor] = useState(0);
  const [isBusy, setIsBusy] = useState(false);
  const listId = useId();
  const rows = listTopicChoices(topics, query);
  const last = rows.length - 1;
  if (cursor > last) setCursor(last);

  const listRef = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row is read from the page
  useEffect(() => {
    listRef.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest" });
  }, [cursor]);

  const isChoosing = useRef(false); // at once, as a second key may come before the next drawing
  async function choose(row: TopicChoice | undefined): Promise<void> {
    if (!row || isChoosing.current) return;
    isChoosing.current = true;
    setIsBusy(true);
    try {
      await onSelect(row);
    } finally {
      isChoosing.current = false;
      setIsBusy(false);
    }
  }

  function hearKey(event: KeyboardEvent): void {
    if (event.key === "Enter") void choose(rows[cursor]);
    else if (event.key === "ArrowDown") setCursor(Math.min(cursor + 1, last));
    else if (event.key === "ArrowUp") setCursor(Math.max(cursor - 1, 0));
    else return;
    event.preventDefault();
  }

  return (
    <Modal open onClose={onCancel} ariaLabel="Add verse to topic" topPad="18vh" onKeyDown={hearKey}>
      <header className={styles.header}>
        <span className={styles.label}>Add to topic</span>
        <span className={`qm-one-line ${styles.reference}`}>{formatVerseSpec(verseRef)}</span>
      </header>
      <PickerField
        placeholder="Type to filter topics, or type a new topic name…"
        query={query}
        onChange={setQuery}
        listId={listId}
        current={cursor}
        className={styles.field}
      />
      <div
        ref={listRef}
        id={listId}
        className={styles.list}
        role="listbox"
        tabIndex={-1}
        aria-label="Topics"
        aria-busy={isBusy}
        onMouseDown={keepFocusInField}
      >
        {rows.map((row, i) => (
          <button
            key={rowKey(row, i)}
            type="button"
            id={`${listId}-${i}`}
            className={styles.row}
            role="option"
            tabIndex={-1}
            aria-selected={i === cursor}
            onPointerMove={() => setCursor(i)}
            onClick={() => void choose(row)}
          >
            <RowGlyph row={row} isCurrent={i === cursor} />
            <RowLabel row={row} />
          </button>
        ))}
      </div>
      <footer className={styles.footer}>
        <kbd>↑↓</kbd> navigate · <kbd>↵</kbd> select · <kbd>esc</kbd> cancel
      </footer>
    </Modal>
  );
}

/** The topics that hold what is typed, then a new one by that name, and always the study's root. */
export function listTopicChoices(topics: readonly TopicFolder[], query: string): TopicChoice[] {
  const topicName = query.trim();
  const wanted = nameKey(topicName);
  const isKnown = topics.some(({ name }) => nameKey(name) === wanted);
  return [
    ...topics
      .filter(({ name }) => nameKey(name).includes(wanted))
      .map(({ name, path }) => ({ kind: "topic" as const, topicName: name, topicPath: path })),
    ...(topicName === "" || isKnown ? [] : [{ kind: "new-topic" as const, topicName }]),
    { kind: "root" },
  ];
}

/** Tells a row from all others. */
function rowKey(row: TopicChoice, index: number): string {
  switch (row.kind) {
    case "topic":
      return `t:${row.topicPath}`;
    case "new-topic":
      return `n:${row.topicName}:${index}`;
    case "root":
      return `r:${index}`;
  }
}

const GLYPHS: Record<TopicChoice["kind"], ReactNode> = {
  topic: "▸",
  "new-topic": <PlusIcon size={12} />, // few typefaces have a wide one
  root: "·",
};

function RowGlyph({ row, isCurrent }: { row: TopicChoice; isCurrent: boolean }) {
  return (
    <span className={styles.glyph} data-current={isCurrent || undefined} aria-hidden="true">
      {GLYPHS[row.kind]}
    </span>
  );
}

function RowLabel({ row }: { row: TopicChoice }) {
  switch (row.kind) {
    case "topic":
      return <span className={styles.name}>{row.topicName}</span>;
    case "new-topic":
      return (
        <span className={styles.name}>
          <span className={styles.aside}>New topic </span>“{row.topicName}”
        </span>
      );
    case "root":
      return (
        <span className={styles.name}>
          Study root <span className={styles.aside}>(unfiled)</span>
        </span>
      );
  }
}
