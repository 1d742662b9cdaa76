import type { BibleBook, VerseRef } from "../../shared/bible/records";
import type { LinkIndex } from "../../shared/links/records";
import { getTargetReader, keyInBook, listVerseKeys } from "./cited-verses";
import type { InlineRefMap } from "./inline-refs";

/** How often the notes cite each verse: by book, then by `keyInBook`, each as first cited. */
export type VerseHeatMap = Map<string, Map<string, number>>;

export interface ChapterHeat {
  chapter: number;
  total: number;
  /** By verse from 1 on, up to the last one cited. */
  verses: number[];
}

export interface VerseVotes {
  verse: number;
  votes: number;
}

/** Counts every mention, in links and in plain text, those of one note as well. */
export function computeUserHeat(
  { fileMeta }: Pick<LinkIndex, "fileMeta">,
  books: readonly BibleBook[],
  inlineRefs: InlineRefMap | null,
): VerseHeatMap {
  const heat: VerseHeatMap = new Map();
  if (books.length === 0) return heat;

  const count = (ref: VerseRef) => {
    for (const key of listVerseKeys(ref)) {
      const verses = heat.get(ref.book) ?? new Map<string, number>();
      heat.set(ref.book, verses.set(key, (verses.get(key) ?? 0) + 1));
    }
  };
  const readTarget = getTargetReader(books);
  for (const { links } of fileMeta.values()) {
    for (const { target } of links) {
      const ref = readTarget(target);
      if (ref) count(ref);
    }
  }
  for (const refs of inlineRefs?.values() ?? []) refs.forEach(count);
  return heat;
}

/** The count of the reference's first verse; 0 for a whole chapter. */
export function getUserHeatScalar(heat: VerseHeatMap, { book, chapter, verse }: VerseRef): number {
  if (verse === undefined) return 0;
  return heat.get(book)?.get(keyInBook(chapter, verse)) ?? 0;
}

export function userHeatTotal(heat: VerseHeatMap): number {
  let total = 0;
  for (const verses of heat.values()) for (const count of verses.values()) total += count;
  return total;
}

/** Every chapter of the book, cited or not. */
export function getUserBookHeat(heat: VerseHeatMap, book: BibleBook): ChapterHeat[] {
  const chapters = Array.from({ length: book.chapters }, (_, i) => ({
    chapter: i + 1,
    total: 0,
    verses: [] as number[],
  }));
  for (const { chapter, verse, votes } of listVotes(heat, book.name)) {
    const chapterHeat = chapters[chapter - 1];
    if (!chapterHeat) continue;
    chapterHeat.total += votes;
    if (verse === 0) continue;
    while (chapterHeat.verses.length < verse) chapterHeat.verses.push(0);
    chapterHeat.verses[verse - 1] = votes;
  }
  return chapters;
}

/** The chapter's most cited verses; among equals the one cited first. */
export function getUserChapterTopVerses(
  heat: VerseHeatMap,
  book: string,
  chapter: number,
  limit = 3,
): VerseVotes[] {
  return listVotes(heat, book)
    .filter((votes) => votes.chapter === chapter)
    .map(({ verse, votes }) => ({ verse, votes }))
    .sort((a, b) => b.votes - a.votes)
    .slice(0, limit);
}

function listVotes(heat: VerseHeatMap, book: string): (VerseVotes & { chapter: number })[] {
  return Array.from(heat.get(book) ?? [], ([key, votes]) => {
    const [chapter = 0, verse = 0] = key.split(":").map(Number);
    return { chapter, verse, votes };
  });
}
