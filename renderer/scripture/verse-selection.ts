import type { BibleVerse, VerseRef } from "../../shared/bible/records";

/** One verse or a run of verses in a chapter, by their numbers. */
export interface VerseSelection {
  /** Where it began. */
  anchor: number;
  /** The verse clicked last; it may stand before the anchor. */
  head: number;
}

/** What a click on a verse selects: with Shift the run from the anchor, else the verse or nothing. */
export function selectByClick(
  selection: VerseSelection | null,
  verse: number,
  isShiftHeld: boolean,
): VerseSelection | null {
  if (isShiftHeld && selection) return { anchor: selection.anchor, head: verse };
  const isOnlyThis = selection?.anchor === verse && selection.head === verse;
  return isOnlyThis ? null : { anchor: verse, head: verse };
}

export function rangeOf({ anchor, head }: VerseSelection): { start: number; end: number } {
  return { start: Math.min(anchor, head), end: Math.max(anchor, head) };
}

/** A single verse has no `endVerse`. */
export function selectionToRef(
  book: string,
  chapter: number,
  selection: VerseSelection,
): VerseRef & { verse: number } {
  const { start, end } = rangeOf(selection);
  return { book, chapter, verse: start, ...(end !== start && { endVerse: end }) };
}

export function versesInSelection(
  verses: readonly BibleVerse[],
  selection: VerseSelection,
): BibleVerse[] {
  const { start, end } = rangeOf(selection);
  return verses.filter(({ verse }) => verse >= start && verse <= end);
}
