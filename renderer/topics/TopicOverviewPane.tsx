import { memo, type ReactNode, useMemo } from "react";
import type { BibleBook } from "../../shared/bible/records";
import { isSamePath, joinPath, stripMarkdownExt } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";
import { deriveNoteExcerpt } from "../notes/note-excerpt";
import { PerNote } from "../notes/per-note";
import { formatVerseLabel, makeTopicVerseCollector, type TopicVerse } from "../notes/topic-verses";
import type { TopicFolder } from "../notes/topics";
import styles from "./TopicOverviewPane.module.css";
import type { TopicInputs } from "./topic-inputs";

const OVERVIEW_EXCERPT_LENGTH = 280;
const EXCERPT_LENGTH = 200;

interface TopicOverviewPaneProps
  extends Pick<TopicInputs, "onOpenFile" | "onOpenVerse" | "onCreateNoteInTopic" | "onFindVerse"> {
  topic: TopicFolder;
  /** In the order of their names. */
  members: readonly StudyTreeNode[];
  /** Reads a note as it stands now: another function whenever one has changed. */
  contentFor: (path: string) => string | null;
  /** Empty until they have been read. */
  books: readonly BibleBook[];
}

/** All that a topic has gathered, on one page: its notes, and the Scripture that they cite. */
export const TopicOverviewPane = memo(function TopicOverviewPane({
  topic,
  members,
  contentFor,
  books,
  onOpenFile,
  onOpenVerse,
  onCreateNoteInTopic,
  onFindVerse,
}: TopicOverviewPaneProps) {
  const overviewNote = findTopicOverviewNote(topic, members);
  const others = overviewNote ? members.filter((note) => note !== overviewNote) : members;
  const collectVerses = useMemo(() => makeTopicVerseCollector(books), [books]);
  const verses = useMemo(
    () => collectVerses(members, contentFor),
    [collectVerses, members, contentFor],
  );
  const excerpts = useExcerpts(members, contentFor);
  const createNote = () => onCreateNoteInTopic(topic.path);
  return (
    <div className={styles.pane}>
      <div className={styles.page}>
        <header className={styles.header}>
          <span className="qm-label">Topic</span>
          <span>
            {count(members.length, "note")} · {count(verses.length, "verse")}
          </span>
        </header>
        <h1 className={styles.title}>
          <bdi>{topic.name}</bdi>
        </h1>
        <ActionBar onCreateNote={createNote} onFindVerse={onFindVerse} />
        {overviewNote && (
          <OverviewNoteCard
            note={overviewNote}
            excerpt={deriveNoteExcerpt(contentFor(overviewNote.path), OVERVIEW_EXCERPT_LENGTH)}
            onOpen={onOpenFile}
          />
        )}
        {verses.length > 0 && (
          <Section title="Scripture referenced">
            <VerseChips verses={verses} onOpenVerse={onOpenVerse} />
          </Section>
        )}
        <Section title={overviewNote ? "Other notes" : "Notes in this topic"}>
          {others.length === 0 && <EmptyMembers onCreateNote={createNote} />}
          {others.map((note) => (
            <MemberCard
              key={note.path}
              note={note}
              excerpt={excerpts.get(note.path) ?? ""}
              onOpen={onOpenFile}
            />
          ))}
        </Section>
      </div>
    </div>
  );
});

/** The note that is named for the topic, to the letter. */
function findTopicOverviewNote(
  { name, path }: TopicFolder,
  members: readonly StudyTreeNode[],
): StudyTreeNode | undefined {
  const overviewPath = joinPath(path, `${name}.md`);
  return members.find((note) => isSamePath(note.path, overviewPath));
}

/** By path. Only a note that has changed is read again. */
function useExcerpts(
  members: readonly StudyTreeNode[],
  contentFor: (path: string) => string | null,
): ReadonlyMap<string, string> {
  const excerpts = useMemo(
    () => new PerNote((text) => deriveNoteExcerpt(text, EXCERPT_LENGTH) || null),
    [],
  );
  return useMemo(() => {
    for (const { path } of members) excerpts.setText(path, contentFor(path));
    return excerpts.facts;
  }, [excerpts, members, contentFor]);
}

function count(number: number, what: string): string {
  return `${number} ${what}${number === 1 ? "" : "s"}`;
}

interface ActionBarProps {
  onCreateNote: () => void;
  onFindVerse: () => void;
}

function ActionBar({ onCreateNote, onFindVerse }: ActionBarProps) {
  return (
    <div className={styles.actions}>
      <ActionButton label="New note in topic" hint="↵" onClick={onCreateNote} isPrimary />
      <ActionButton label="Find a verse" hint="→" onClick={onFindVerse} />
    </div>
  );
}

interface ActionButtonProps {
  label: string;
  /** A sign behind it. */
  hint: string;
  onClick: () => void;
  isPrimary?: boolean;
}

function ActionButton({ label, hint, onClick, isPrimary = false }: ActionButtonProps) {
  return (
    <button
      type="button"
      className={isPrimary ? "qm-button qm-button-primary" : "qm-button"}
      onClick={onClick}
    >
      {label}
      <span aria-hidden="true" className={styles.hint}>
        {hint}
      </span>
    </button>
  );
}

interface NoteCardProps {
  note: StudyTreeNode;
  excerpt: string;
  onOpen: (path: string) => void;
}

function OverviewNoteCard({ note, excerpt, onOpen }: NoteCardProps) {
  return (
    <button
      type="button"
      className={`${styles.card} ${styles.overview}`}
      onClick={() => onOpen(note.path)}
    >
      <span className="qm-label">Overview</span>
      <span className={styles.name}>
        <bdi>{stripMarkdownExt(note.name)}</bdi>
      </span>
      {excerpt !== "" && (
        <span className={styles.excerpt} dir="auto">
          {excerpt}
        </span>
      )}
    </button>
  );
}

const MemberCard = memo(function MemberCard({ note, excerpt, onOpen }: NoteCardProps) {
  return (
    <button type="button" className={styles.card} onClick={() => onOpen(note.path)}>
      <span className={styles.name}>
        <bdi>{stripMarkdownExt(note.name)}</bdi>
      </span>
      {excerpt !== "" && (
        <span className={`${styles.excerpt} ${styles.short}`} dir="auto">
          {excerpt}
        </span>
      )}
    </button>
  );
});

interface VerseChipsProps extends Pick<TopicInputs, "onOpenVerse"> {
  verses: readonly TopicVerse[];
}

const VerseChips = memo(function VerseChips({ verses, onOpenVerse }: VerseChipsProps) {
  return (
    <div className={styles.chips}>
      {verses.map((verse) => (
        <button
          key={verse.key}
          type="button"
          className={styles.chip}
          onClick={() => onOpenVerse(verse)}
        >
          {formatVerseLabel(verse)}
        </button>
      ))}
    </div>
  );
});

function EmptyMembers({ onCreateNote }: Pick<ActionBarProps, "onCreateNote">) {
  return (
    <p className={styles.empty}>
      Nothing here yet.{" "}
      <button type="button" className={styles.link} onClick={onCreateNote}>
        Start a note in this topic
      </button>
      .
    </p>
  );
}

function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section aria-label={title} className={styles.section}>
      <h2 className="qm-label">{title}</h2>
      {children}
    </section>
  );
}
