import type { BibleBook, VerseRef } from "../../shared/bible/records";
import { createBibleRefParser } from "../../shared/bible/references";
import type { StudyTreeNode } from "../../shared/study";
import { PerNote } from "./per-note";

export interface TopicVerse extends VerseRef {
  /** Tells it from all others: see `verseKey`. */
  key: string;
}

/**
 * Makes the function that collects what a topic's notes cite, links and front matter included: each
 * reference once, in canon order. It reads a note again only when its text has changed, and hands out
 * the same list for as long as they cite the same.
 */
export function makeTopicVerseCollector(books: readonly BibleBook[]) {
  const { scan } = createBibleRefParser(books);
  const cited = new PerNote((text) => {
    const refs = scan(withColons(text)).map(({ ref }) => ({ ...ref, key: verseKey(ref) }));
    return refs.length > 0 ? refs : null;
  });
  const places = new Map(books.map(({ name }, i) => [name, i]));
  const placeOf = ({ book }: VerseRef) => places.get(book) ?? books.length;
  let last: { members?: unknown; facts?: unknown; verses: TopicVerse[] } = { verses: [] };

  return function collectTopicVerses(
    members: readonly StudyTreeNode[],
    textOf: (path: string) => string | null,
  ): readonly TopicVerse[] {
    for (const { path } of members) cited.setText(path, textOf(path));
    const { facts } = cited;
    if (last.members === members && last.facts === facts) return last.verses;

    const verses = new Map<string, TopicVerse>();
    for (const { path } of members) {
      for (const verse of facts.get(path) ?? []) {
        if (!verses.has(verse.key)) verses.set(verse.key, verse);
      }
    }
    const sorted = Array.from(verses.values()).sort(
      (a, b) => placeOf(a) - placeOf(b) || a.chapter - b.chapter || (a.verse ?? 0) - (b.verse ?? 0),
    );
    last = { members, facts, verses: sorted };
    return sorted;
  };
}

/** The name of a note about verses can't hold a colon: "Grace — John 3.16-18". "Am 3.5." is a German day. */
function withColons(text: string): string {
  return text.replace(/(?<=\d)(?<!\bAm \d\d?)\.(?=\d)/g, ":");
}

/** "John 3", "John 3:16", "John 3:16-18", and "John 3:16-4-2" for a range into the next chapter. */
export function verseKey({ book, chapter, verse, endChapter, endVerse }: VerseRef): string {
  if (verse === undefined) return `${book} ${chapter}`;
  const chapterPart = endChapter && endChapter !== chapter ? `-${endChapter}` : "";
  // "John 3:2-4:2" would otherwise share its key with "John 3:2-4".
  const versePart = endVerse && (chapterPart || endVerse !== verse) ? `-${endVerse}` : "";
  return `${book} ${chapter}:${verse}${chapterPart}${versePart}`;
}

/** For people to read: "John 3", "John 3:16", "John 3:16–18", "John 3:16–4:2". */
export function formatVerseLabel({ book, chapter, verse, endChapter, endVerse }: VerseRef): string {
  if (verse === undefined) return `${book} ${chapter}`;
  const start = `${book} ${chapter}:${verse}`;
  if (endChapter && endChapter !== chapter && endVerse !== undefined) {
    return `${start}–${endChapter}:${endVerse}`;
  }
  return endVerse && endVerse !== verse ? `${start}–${endVerse}` : start;
}
