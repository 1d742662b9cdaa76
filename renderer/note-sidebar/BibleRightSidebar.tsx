import { type ReactNode, useState } from "react";
import type { BibleBook } from "../../shared/bible/records";
import { matchesFilter } from "../sidebar/filter-books";
import styles from "./BibleRightSidebar.module.css";
import { FleuronRule } from "./FleuronRule";
import { SectionHeader } from "./SectionHeader";

interface BibleRightSidebarProps {
  /** What is being read. */
  book: string;
  chapter: number;
  /** The book table, empty until it is there. */
  books: readonly BibleBook[];
  onOpenChapter: (book: string, chapter: number) => void;
}

/** Leads from the chapter that is being read to any other. */
export function BibleRightSidebar({ chapter, ...inputs }: BibleRightSidebarProps) {
  const [isChapterOpen, setIsChapterOpen] = useState(true);
  const [isBookOpen, setIsBookOpen] = useState(true);
  return (
    <div className={styles.sidebar}>
      <div className={styles.sections}>
        <ChapterSection
          {...inputs}
          chapter={chapter}
          isOpen={isChapterOpen}
          onToggle={() => setIsChapterOpen(!isChapterOpen)}
        />
        <FleuronRule />
        <BookSection {...inputs} isOpen={isBookOpen} onToggle={() => setIsBookOpen(!isBookOpen)} />
      </div>
    </div>
  );
}

interface OpenProps {
  isOpen: boolean;
  onToggle: () => void;
}

function ChapterSection({
  book,
  chapter,
  books,
  isOpen,
  onToggle,
  onOpenChapter,
}: BibleRightSidebarProps & OpenProps) {
  const count = books.find(({ name }) => name === book)?.chapters ?? 0;
  return (
    <Section
      title="Chapter"
      trailing={`${chapter} / ${count || "—"}`}
      isOpen={isOpen}
      onToggle={onToggle}
    >
      {count === 0 ? (
        <p className={styles.message}>Select a book to see its chapters.</p>
      ) : (
        <div key={book} className={styles.chapters}>
          {Array.from({ length: count }, (_, i) => i + 1).map((number) => (
            <button
              key={number}
              ref={number === chapter ? bringIntoView : undefined}
              type="button"
              className={styles.chapter}
              aria-current={number === chapter || undefined}
              onClick={() => onOpenChapter(book, number)}
            >
              {number}
            </button>
          ))}
        </div>
      )}
    </Section>
  );
}

function BookSection({
  book,
  books,
  isOpen,
  onToggle,
  onOpenChapter,
}: Omit<BibleRightSidebarProps, "chapter"> & OpenProps) {
  const [filter, setFilter] = useState("");
  const shownBooks = books.filter((book) => matchesFilter(book, filter));
  return (
    <Section
      title="Book"
      trailing={`${shownBooks.length} / ${books.length}`}
      isOpen={isOpen}
      onToggle={onToggle}
    >
      <input
        type="search"
        className={styles.filter}
        placeholder="Filter books"
        aria-label="Filter books"
        spellCheck={false}
        value={filter}
        onChange={({ target }) => setFilter(target.value)}
      />
      {shownBooks.length === 0 && <p className={styles.message}>No books match “{filter}”.</p>}
      {shownBooks.map(({ name, chapters }) => (
        <button
          key={name}
          ref={name === book && filter === "" ? bringIntoView : undefined}
          type="button"
          className={styles.book}
          aria-current={name === book || undefined}
          onClick={() => onOpenChapter(name, 1)}
        >
          <span className={styles.bookName}>{name}</span>
          <span className={styles.bookChapters}>{chapters}</span>
        </button>
      ))}
    </Section>
  );
}

interface SectionProps extends OpenProps {
  title: string;
  trailing: ReactNode;
  children: ReactNode;
}

function Section({ title, trailing, isOpen, onToggle, children }: SectionProps) {
  return (
    <section className={styles.section} aria-label={title} data-open={isOpen || undefined}>
      <SectionHeader title={title} isOpen={isOpen} onToggle={onToggle}>
        <span className={styles.trailing}>{trailing}</span>
      </SectionHeader>
      {isOpen && <div className={styles.content}>{children}</div>}
    </section>
  );
}

/** A ref for what is being read: it comes into view whenever another element gets it. */
function bringIntoView(current: HTMLElement | null): void {
  current?.scrollIntoView({ block: "nearest" });
}
