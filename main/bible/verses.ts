import { BOOKS } from "../../shared/bible/books";
import type {
  BibleBook,
  BibleVerse,
  PlainVerse,
  VerseFootnote,
  VerseRef,
  VerseSegment,
} from "../../shared/bible/records";
import { isRecord } from "../../shared/settings";
import { loadOrFallback, translationDisplayId, type VerseCell } from "./translations";

/** The book that a name or an abbreviation stands for, in whatever case it is written. */
export function canonicalize(name: string): BibleBook | null {
  const wanted = name.toLowerCase().replace(/\s+/g, " ").trim();
  const isWanted = (known: string) => known.toLowerCase() === wanted;
  return BOOKS.find((book) => isWanted(book.name) || book.abbreviations.some(isWanted)) ?? null;
}

/**
 * A chapter of the book with that canonical name; `null` when there is none. A verse that the
 * translation leaves out has an empty text.
 */
export function getChapter(
  book: string,
  chapter: number,
  translation?: string,
): VerseCell[] | null {
  const cells = storedChapters(book, translation)[chapter - 1];
  return Array.isArray(cells) ? cells.map((cell) => normalizeVerse(cell) ?? { text: "" }) : null;
}

/** A verse of the book with that canonical name; `null` when the translation has none. */
export function getVerse(
  book: string,
  chapter: number,
  verse: number,
  translation?: string,
): VerseCell | null {
  const cells = storedChapters(book, translation)[chapter - 1];
  return Array.isArray(cells) ? normalizeVerse(cells[verse - 1]) : null;
}

/** A verse of a book by any of its names. */
export function lookupVerse(
  bookName: string,
  chapter: number,
  verse: number,
  translation?: string,
): BibleVerse | null {
  const book = canonicalize(bookName);
  const cell = book && getVerse(book.name, chapter, verse, translation);
  return cell && toBibleVerse(cell, book.name, chapter, verse, translationDisplayId(translation));
}

/** A chapter of a book by any of its names; empty when there is none. */
export function lookupChapter(
  bookName: string,
  chapter: number,
  translation?: string,
): BibleVerse[] {
  const book = canonicalize(bookName);
  const cells = book && getChapter(book.name, chapter, translation);
  if (!cells) return [];
  const label = translationDisplayId(translation);
  return cells.map((cell, i) => toBibleVerse(cell, book.name, chapter, i + 1, label));
}

/** The verses that a reference names, or a whole chapter when it names no verse. */
export function lookupVerseRange(ref: VerseRef, translation?: string): BibleVerse[] {
  const { chapter, verse } = ref;
  if (verse == null) return lookupChapter(ref.book, chapter, translation);
  const book = canonicalize(ref.book);
  if (!book) return [];

  const endChapter = ref.endChapter ?? chapter;
  const endVerse = ref.endVerse ?? (ref.endChapter == null ? verse : Number.POSITIVE_INFINITY);
  // Walks through what the file holds, as a mistyped reference may end at any number.
  return storedChapters(book.name, translation).flatMap((_, index) => {
    const current = index + 1;
    const isInRange = chapter <= current && current <= endChapter;
    if (!isInRange) return [];
    const first = current === chapter ? verse : 1;
    const last = current === endChapter ? endVerse : Number.POSITIVE_INFINITY;
    return lookupChapter(book.name, current, translation).filter(
      (found) => first <= found.verse && found.verse <= last,
    );
  });
}

/** Every verse of the chapters that `BOOKS` names; of one book alone by its canonical name. */
export function listAllVerses(translation?: string, book?: string): PlainVerse[] {
  const label = translationDisplayId(translation);
  const books = book === undefined ? BOOKS : BOOKS.filter(({ name }) => name === book);
  return books.flatMap(({ name, chapters }) =>
    asList(loadOrFallback(translation)?.readPlainBook(name))
      .slice(0, chapters)
      .flatMap((cells, i) =>
        asList(cells).map((cell, j) => ({
          book: name,
          chapter: i + 1,
          verse: j + 1,
          text: normalizeVerse(cell)?.text ?? "",
          translation: label,
        })),
      ),
  );
}

/** What a translation stores for a verse, which may be its text alone; `null` when it is no verse. */
function normalizeVerse(cell: unknown): VerseCell | null {
  if (typeof cell === "string") return { text: cell };
  return isVerseCell(cell) ? cell : null;
}

function toBibleVerse(
  cell: VerseCell,
  book: string,
  chapter: number,
  verse: number,
  translation: string,
): BibleVerse {
  const { text, segments, paragraph, poetry, heading, notes } = cell;
  return {
    book,
    chapter,
    verse,
    text,
    translation,
    ...(Array.isArray(segments) && segments.every(isSegment) && { segments }),
    ...(saysSomething(paragraph) && { paragraph }),
    ...(saysSomething(poetry) && { poetry }),
    ...(saysSomething(heading) && { heading }),
    ...(Array.isArray(notes) && notes.some(isFootnote) && { notes: notes.filter(isFootnote) }),
  };
}

// A pack may say anything, and the window draws what it gets.

function isSegment(segment: unknown): segment is VerseSegment {
  if (!isRecord(segment)) return false;
  const { t, v, id, strong = "" } = segment;
  return (t === "note" ? [id] : [t, v, strong]).every((text) => typeof text === "string");
}

function isFootnote(note: unknown): note is VerseFootnote {
  return isRecord(note) && typeof note.id === "string" && typeof note.text === "string";
}

function storedChapters(book: string, translation?: string): unknown[] {
  return asList(loadOrFallback(translation)?.readBook(book));
}

function asList(stored: unknown): unknown[] {
  return Array.isArray(stored) ? stored : [];
}

function isVerseCell(cell: unknown): cell is VerseCell {
  return isRecord(cell) && typeof cell.text === "string";
}

function saysSomething(mark: unknown): boolean {
  return (typeof mark === "string" || typeof mark === "number") && Boolean(mark);
}
