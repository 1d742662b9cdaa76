import type { BibleBook } from "../../shared/bible/records";

/** The books of a testament that answer what is typed, in the order of the canon. */
export function filterBooks(
  books: readonly BibleBook[],
  testament: BibleBook["testament"],
  query: string,
): BibleBook[] {
  return books
    .filter((book) => book.testament === testament && matchesFilter(book, query))
    .sort((a, b) => a.order - b.order);
}

/** By a part of the name, or of an abbreviation. Blanks find every book. */
export function matchesFilter({ name, abbreviations }: BibleBook, query: string): boolean {
  const wanted = query.trim().toLowerCase();
  return [name, ...abbreviations].some((text) => text.toLowerCase().includes(wanted));
}
