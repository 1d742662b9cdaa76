import type { BibleBook, VerseRef } from "../../shared/bible/records";
import { asMeant, createBibleRefParser } from "../../shared/bible/references";
import type { StudyTreeNode } from "../../shared/study";
import { PerNote } from "./per-note";

export interface TopicVerse extends VerseRef {
  /** Tells it from all others: see `verseKey`. */
  key: string;
}

/** What a topic's notes cite, links and front matter included, each reference once, in canon order. */
export function collectTopicVerses(
  members: readonly StudyTreeNode[],
  textOf: (path: string) => string | null,
  books: readonly BibleBook[],
): TopicVerse[] {
  const { scan } = createBibleRefParser(books);
  const verses = new Map<string, TopicVerse>();
  for (const { path } of members) {
    for (const match of scan(textOf(path) ?? "")) {
      const ref = asMeant(match.ref);
      const key = verseKey(ref);
      if (!verses.has(key)) verses.set(key, { ...ref, key });
    }
  }
  const places = new Map(books.map(({ name }, i) => [name, i]));
  const placeOf = ({ book }: VerseRef) => places.get(book) ?? books.length;
  return Array.from(verses.values()).sort(
    (a, b) => placeOf(a) - placeOf(b) || a.chapter - b.chapter || (a.verse ?? 0) - (b.verse ?? 0),
  );
}

/**
 * Makes a function that finds the keys of all that a topic's notes cite. It reads a note again only
 * when its text has changed, as it is asked after every save.
 */
export function makeTopicVerseFinder(books: readonly BibleBook[]) {
  const { scan } = createBibleRefParser(books);
  const cited = new PerNote((text) => scan(text).map(({ ref }) => verseKey(asMeant(ref))));
  return function verseSpecsForTopic(
    members: readonly StudyTreeNode[],
    textOf: (path: string) => string | null,
  ): ReadonlySet<string> {
    for (const { path } of members) cited.setText(path, textOf(path));
    return new Set(members.flatMap(({ path }) => cited.facts.get(path) ?? []));
  };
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
