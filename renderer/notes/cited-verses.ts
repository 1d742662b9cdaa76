import type { BibleBook, VerseRef } from "../../shared/bible/records";
import { createBibleRefParser } from "../../shared/bible/references";
import { VERSE_COUNTS } from "../../shared/bible/verse-counts";

/** A verse within its book: "3:16". */
export function keyInBook(chapter: number, verse: number): string {
  return `${chapter}:${verse}`;
}

/** All verses that a reference stands for; none for a whole chapter. */
export function listVerseKeys(ref: VerseRef): string[] {
  const { book, chapter, verse, endChapter = chapter, endVerse = verse } = ref;
  const keys: string[] = [];
  if (verse === undefined || endVerse === undefined) return keys;
  for (let current = chapter; current <= endChapter; current++) {
    const first = current === chapter ? verse : 1;
    // Within one chapter the verses count as written, whether the chapter has them or not.
    const chapterEnd = endChapter === chapter ? endVerse : (VERSE_COUNTS[book]?.[current - 1] ?? 0);
    const last = current === endChapter ? Math.min(endVerse, chapterEnd) : chapterEnd;
    for (let i = first; i <= last; i++) keys.push(keyInBook(current, i));
  }
  return keys;
}

const targetReaders = new WeakMap<readonly BibleBook[], (target: string) => VerseRef | null>();

/**
 * Reads link targets as references. What a target reads as is kept for as long as the table of
 * books, because it is asked again after every save, for thousands of links.
 */
export function getTargetReader(books: readonly BibleBook[]): (target: string) => VerseRef | null {
  const known = targetReaders.get(books);
  if (known) return known;

  const { parse } = createBibleRefParser(books);
  const refs = new Map<string, VerseRef | null>();
  const read = (target: string) => {
    let ref = refs.get(target);
    if (ref === undefined) {
      ref = parse(target);
      refs.set(target, ref);
    }
    return ref;
  };
  targetReaders.set(books, read);
  return read;
}
