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
export function BibleRightSidebar(props: BibleRightSidebarProps) {
  return (
    <div className={styles.sidebar}>
      <div className={styles.sections}>
        <ChapterSection {...props} />
        <FleuronRule />
        <BookSection {...props} />
      </div>
    </div>
  );
}

function ChapterSection({ book, chapter, books, onOpenChapter }: BibleRightSidebarProps) {
  const count = books.find(({ name }) => name === book)?.chapters ?? 0;
  return (
    <Section title="Chapter" trailing={`${chapter} / ${count || "—"}`}>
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

function BookSection({ book, books, onOpenChapter }: BibleRightSidebarProps) {
  const [filter, setFilter] = useState("");
  const shownBooks = books.filter((book) => matchesFilter(book, filter));
  return (
    <Section title="Book" trailing={`${shownBooks.length} / ${books.length}`}>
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

interface SectionProps {
  title: string;
  trailing: string;
  children: ReactNode;
}

function Section({ title, trailing, children }: SectionProps) {
  const [isOpen, setIsOpen] = useState(true);
  return (
    <section className={styles.section} aria-label={title} data-open={isOpen || undefined}>
      <SectionHeader title={title} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)}>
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
