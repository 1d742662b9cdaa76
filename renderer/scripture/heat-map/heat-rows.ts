import type { BibleBook } from "../../../shared/bible/records";
import { type ChapterHeat, getUserBookHeat, type VerseHeatMap } from "../../notes/verse-heat";

/** A book of the map, with how often the notes cite each of its chapters. */
export interface BookHeatRow {
  book: BibleBook;
  chapters: ChapterHeat[];
  /** Of its most cited chapter. */
  bookMax: number;
}

export function listHeatRows(heat: VerseHeatMap, books: readonly BibleBook[]): BookHeatRow[] {
  return books.map((book) => {
    const chapters = getUserBookHeat(heat, book);
    return { book, chapters, bookMax: Math.max(0, ...chapters.map(({ total }) => total)) };
  });
}

/** How strong a cell's gold is, from 0 to 1. `max` is the count of the most cited chapter of all. */
export function alphaFor(total: number, max: number): number {
  if (total <= 0) return 0.035;
  return 0.1 + (0.9 * Math.log(total + 1)) / Math.log(max + 1);
}
