import { useState } from "react";
import { nameKey } from "../../shared/name-key";
import { keepFocusInField } from "../dialogs/PickerField";
import type { TopicFolder } from "../notes/topics";
import styles from "./PresentChooserModal.module.css";
import { PresentFrame } from "./PresentFrame";

const ROW_DELAY_MS = 20;
const LAST_DELAYED_ROW = 12;

interface PresentChooserProps {
  /** `null` while no note is open. */
  activeNoteName: string | null;
  /** In the order in which they are shown. */
  topics: readonly TopicFolder[];
  onPresentActiveNote: () => void;
  onPresentTopic: (topicPath: string) => void;
  onBuildCustomDeck: () => void;
  onCancel: () => void;
}

/** Asks what to present: the open note, some notes, or a topic. */
export function PresentChooserModal({ open, ...props }: PresentChooserProps & { open: boolean }) {
  return open && <PresentChooser {...props} />;
}

function PresentChooser({
  activeNoteName,
  topics,
  onPresentActiveNote,
  onPresentTopic,
  onBuildCustomDeck,
  onCancel,
}: PresentChooserProps) {
  const [query, setQuery] = useState("");
  const wanted = nameKey(query.trim());
  const shownTopics = topics.filter(({ name }) => nameKey(name).includes(wanted));
  const hasNote = activeNoteName !== null;

  return (
    <PresentFrame
      caption="Present"
      heading="What would you like to show?"
      size="narrow"
      onCancel={onCancel}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a press from moving the focus */}
      <div className={styles.options} onMouseDown={keepFocusInField}>
        <LecternOption
          numeral="I"
          title={hasNote ? `Present — ${activeNoteName}` : "Present this note"}
          subtitle={
            hasNote
              ? "Turn the note you have open into slides right now."
              : "Open a note first, then come back here."
          }
          disabled={!hasNote}
          onClick={onPresentActiveNote}
        />
        <LecternOption
          numeral="II"
          title="Present one or more notes"
          subtitle="Pick any notes across topics or folders — they play in the order you tick them."
          disabled={false}
          onClick={onBuildCustomDeck}
        />
      </div>
      <p className={styles.section}>
        <b>III</b>
        {"\u00a0\u00a0"}Or present a topic
      </p>
      <input
        className={styles.field}
        placeholder="Search topics…"
        aria-label="Search topics…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        data-autofocus
        spellCheck={false}
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="off"
      />
      <ul className={styles.topics} aria-label="Topics" onMouseDown={keepFocusInField}>
        {shownTopics.map((topic, i) => (
          <TopicRow key={topic.path} topic={topic} index={i} onSelect={onPresentTopic} />
        ))}
      </ul>
      {shownTopics.length === 0 && (
        <EmptyRoll
          message={
            topics.length === 0
              ? "You haven't created any topics yet."
              : `No topics match "${query}".`
          }
        />
      )}
      <footer className={styles.footer}>
        <span aria-hidden="true">❦</span>
        <span>
          <kbd>esc</kbd> to close
        </span>
      </footer>
    </PresentFrame>
  );
}

interface LecternOptionProps {
  numeral: string;
  title: string;
  subtitle: string;
  disabled: boolean;
  onClick: () => void;
}

function LecternOption({ numeral, title, subtitle, disabled, onClick }: LecternOptionProps) {
  return (
    <button type="button" className={styles.option} disabled={disabled} onClick={onClick}>
      <i className={styles.numeral}>{numeral}</i>
      <span className={styles.text}>
        <span className={`qm-one-line ${styles.title}`}>{title}</span>
        <span className={styles.subtitle}>{subtitle}</span>
      </span>
      <span className={styles.arrow} aria-hidden="true">
        →
      </span>
    </button>
  );
}

interface TopicRowProps {
  topic: TopicFolder;
  /** Among the shown ones: they rise one after another. */
  index: number;
  onSelect: (topicPath: string) => void;
}

function TopicRow({ topic, index, onSelect }: TopicRowProps) {
  const delay = `${Math.min(index, LAST_DELAYED_ROW) * ROW_DELAY_MS}ms`;
  return (
    <li style={{ animationDelay: delay }}>
      <button type="button" className={styles.topic} onClick={() => onSelect(topic.path)}>
        <span className={`qm-one-line ${styles.name}`}>
          <bdi>{topic.name}</bdi>
        </span>
        <span className={styles.invitation} aria-hidden="true">
          Present →
        </span>
      </button>
    </li>
  );
}

function EmptyRoll({ message }: { message: string }) {
  return <p className={styles.empty}>{message}</p>;
}
