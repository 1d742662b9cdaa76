import { foldText } from "../../shared/fold-letters";

/** A piece of a found text; highlighted where it shows a word that was looked for. */
export interface SnippetSegment {
  text: string;
  highlight: boolean;
}

const DEFAULT_SNIPPET_RADIUS = 80;
const DEFAULT_SNIPPET_MAX = 160;
/** How far an end of the snippet may move to fall between two words. */
const SPACE_REACH = 20;

/**
 * The text around the first of the words looked for, all of them highlighted, or its beginning when
 * it holds none. `radius` characters stand on either side of the word, `max` in all. The words have
 * folded letters.
 */
export function buildSnippet(
  text: string,
  terms: readonly string[],
  { radius = DEFAULT_SNIPPET_RADIUS, max = DEFAULT_SNIPPET_MAX, folded = foldText(text) } = {},
): SnippetSegment[] {
  if (text === "" || terms.length === 0) return cutAtMarks(text.slice(0, max).trim(), []);

  const { text: searched, placeOf } = folded;
  const { index, length } = findFirstMatchIndex(searched, terms);
  let start = Math.max(0, index - radius);
  let end = Math.min(searched.length, start + max, index < 0 ? max : index + length + radius);
  if (start > 0) {
    const space = searched.indexOf(" ", start);
    if (space >= 0 && space - start < SPACE_REACH) start = space + 1;
  }
  if (end < searched.length) {
    const space = searched.lastIndexOf(" ", end);
    if (space > start && end - space < SPACE_REACH) end = space;
  }

  const from = placeOf(start);
  const inView = searched.slice(index, end).slice(0, length); // of a long sentence
  const marks = findMarks(searched.slice(start, end), [...terms, inView]).map((mark) => ({
    start: placeOf(start + mark.start) - from,
    end: placeOf(start + mark.end) - from,
  }));
  const segments = cutAtMarks(text.slice(from, placeOf(end)), marks);
  const ellipsis = { text: "…", highlight: false };
  if (start > 0) segments.unshift(ellipsis);
  if (end < searched.length) segments.push(ellipsis);
  return segments;
}

/** The earliest place of any of the words; at one place the word listed first. */
function findFirstMatchIndex(
  lowerText: string,
  terms: readonly string[],
): { index: number; length: number } {
  let first = { index: -1, length: 0 };
  for (const term of terms) {
    const index = term === "" ? -1 : lowerText.indexOf(term);
    if (index >= 0 && (first.index < 0 || index < first.index)) {
      first = { index, length: term.length };
    }
  }
  return first;
}

/** How often the words occur. Those of different words may overlap, and each counts. */
export function countMatches(lowerText: string, terms: readonly string[]): number {
  let count = 0;
  for (const term of terms) {
    if (term === "") continue;
    let index = lowerText.indexOf(term);
    while (index >= 0) {
      count++;
      index = lowerText.indexOf(term, index + term.length);
    }
  }
  return count;
}

interface Mark {
  start: number;
  end: number;
}

function findOccurrences(lowerText: string, term: string): Mark[] {
  const occurrences: Mark[] = [];
  if (term === "") return occurrences;
  for (let start = lowerText.indexOf(term); start >= 0; ) {
    const end = start + term.length;
    occurrences.push({ start, end });
    start = lowerText.indexOf(term, end);
  }
  return occurrences;
}

/** All occurrences in their order; those that overlap or touch are one mark. */
function findMarks(lowerText: string, terms: readonly string[]): Mark[] {
  const marks: Mark[] = [];
  const occurrences = terms.flatMap((term) => findOccurrences(lowerText, term));
  for (const { start, end } of occurrences.sort((a, b) => a.start - b.start)) {
    const last = marks.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else marks.push({ start, end });
  }
  return marks;
}

function cutAtMarks(text: string, marks: readonly Mark[]): SnippetSegment[] {
  const segments: SnippetSegment[] = [];
  let position = 0;
  for (const { start, end } of marks) {
    segments.push({ text: text.slice(position, start), highlight: false });
    segments.push({ text: text.slice(start, end), highlight: true });
    position = end;
  }
  segments.push({ text: text.slice(position), highlight: false });
  return segments.filter((segment) => segment.text !== "");
}
