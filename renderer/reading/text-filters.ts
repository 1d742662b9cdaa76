import { parseFrontmatter } from "../../shared/front-matter";
import { escapeRegex } from "../../shared/markdown-text";
import { makeSeeker } from "./seek";

/** Whether a note is a chapter of a book, which is set like one. */
export function readChapterMeta(note: string): boolean {
  return parseFrontmatter(note).data.get("type") === "chapter";
}

/** More than the largest screen shows of a note, in characters. */
const FIRST_PAGES = 20_000;

/** The beginning of a long note, up to the end of a block. It reads the same without the rest. */
export function cutFirstPages(note: string): string {
  const end = note.indexOf("\n\n", parseFrontmatter(note).end + FIRST_PAGES);
  return end < 0 ? note : note.slice(0, end);
}

const PAGE_MARKER_START_RE = /^[ \t]*>[ \t]*\[\[/gm;
const PAGE_ANCHOR_RE = /#page-\d+$/;
const PAGE_MARKER_END_RE = /\]\][ \t]*\(p\.\s*\d+\)[ \t]*(?:\n|$)/y;

/**
 * Takes out the lines that name the pages of a printed book, such as `> [[Acts#page-12]] (p. 12)`, and
 * leaves at most one empty line between any two blocks.
 */
export function stripPageMarkers(note: string): string {
  const findBracket = makeSeeker(note, /\]/);
  let result = "";
  let done = 0;
  let tried = -1;
  for (const { 0: start, index } of note.matchAll(PAGE_MARKER_START_RE)) {
    const linkStart = index + start.length;
    const close = findBracket(linkStart);
    if (close === tried) continue; // the line before has the same end
    tried = close;
    PAGE_MARKER_END_RE.lastIndex = close;
    if (!PAGE_ANCHOR_RE.test(note.slice(linkStart, close)) || !PAGE_MARKER_END_RE.test(note)) {
      continue;
    }
    result += note.slice(done, index);
    done = PAGE_MARKER_END_RE.lastIndex;
  }
  return (result + note.slice(done)).replace(/\n{3,}/g, "\n\n");
}

/** Where a line of the note stands once `stripPageMarkers` has run; both are counted from 0. */
export function lineWithoutPageMarkers(note: string, line: number): number {
  const downToIt = note.split("\n", line + 1).join("\n");
  return stripPageMarkers(downToIt).split("\n").length - 1;
}

/** The way back: where a line without the page markers stands in the note. */
export function lineWithPageMarkers(note: string, line: number): number {
  let [first, last] = [line, note.split("\n").length - 1];
  while (first < last) {
    const middle = Math.ceil((first + last) / 2);
    if (lineWithoutPageMarkers(note, middle) <= line) first = middle;
    else last = middle - 1;
  }
  return first;
}

/** Takes a file's embeds out of a note, with and without a caption. What stood around them stays. */
export function stripEmbedMarkup(note: string, target: string): string {
  const findEnd = makeSeeker(note, /[\]\n]/);
  // The note's blanks around a name are no part of it.
  const blanks = "[^\\S\\n]*";
  const start = new RegExp(`!\\[\\[${blanks}${escapeRegex(target)}${blanks}(?=\\||\\]\\])`, "g");
  let result = "";
  let done = 0;
  for (const { 0: opening, index } of note.matchAll(start)) {
    const close = findEnd(index + opening.length);
    if (index < done || !note.startsWith("]]", close)) continue;
    result += note.slice(done, index);
    done = close + "]]".length;
  }
  return result + note.slice(done);
}
