import type { SlideText } from "./slide-texts";

/** In rows. What stands on a page can be read from the back of the room. */
const PAGE_SIZE = 11;
const CHARS_IN_ROW = 70;
const MAX_POINTS = 5;
/** In letters. A longer text is cut where a sentence ends. */
const LONGEST_TEXT = (PAGE_SIZE - 1) * CHARS_IN_ROW;

/** Texts on as few pages as they take, each about as full as the others. There is always one. */
export function fillPages(texts: readonly SlideText[]): SlideText[][] {
  const parts = findParts(
    texts.flatMap((text) => cutText(text.words, LONGEST_TEXT).map((words) => ({ ...text, words }))),
  );
  let pages = fill(parts, PAGE_SIZE);
  for (let size = PAGE_SIZE - 1; size > 0; size--) {
    const emptier = fill(parts, size);
    if (emptier.length > pages.length) break;
    pages = emptier;
  }
  return pages;
}

/** What stays on one page: a list with the text that leads it in. Longer ones are parts line by line. */
function findParts(texts: readonly SlideText[]): SlideText[][] {
  const parts: SlideText[][] = [];
  for (const text of texts) {
    const part = parts.at(-1);
    const before = part?.at(-1);
    const isOther = text.kind === "heading" || (text.kind === "text" && !leadsIn(before));
    if (part && !isOther) part.push(text);
    else parts.push([text]);
  }
  return parts.flatMap((part) => (fits(part, PAGE_SIZE) ? [part] : part.map((text) => [text])));
}

function fill(parts: readonly SlideText[][], size: number): SlideText[][] {
  let page: SlideText[] = [];
  const pages = [page];
  for (const part of parts) {
    if (page.length > 0 && !fits([...page, ...part], size)) {
      const lead = page.findLastIndex((text) => !leadsIn(text)) + 1;
      page = page.splice(lead || page.length); // it goes with what it leads in
      pages.push(page);
    }
    page.push(...part);
  }
  return pages;
}

function fits(texts: readonly SlideText[], size: number): boolean {
  const points = texts.filter(({ kind }) => kind === "point");
  return points.length <= MAX_POINTS && texts.reduce((sum, text) => sum + sizeOf(text), 0) <= size;
}

/** In rows, with the room below it. */
function sizeOf({ kind, words }: SlideText): number {
  const rows = words
    .split("\n")
    .reduce((sum, line) => sum + Math.max(Math.ceil(line.length / CHARS_IN_ROW), 1), 0);
  if (kind === "code") return rows * 0.8;
  return rows + (kind === "row" ? 0.15 : 0.45);
}

function leadsIn(text: SlideText | undefined): boolean {
  return text?.kind === "heading" || (text?.kind === "text" && text.words.endsWith(":"));
}

/** Each with the blank behind it. */
const SENTENCE_RE = /.+?(?:[.!?]["'”’)]*\s(?!\d)|$)/gs;
const CLAUSE_RE = /.+?(?:[.!?;:,]["'”’)]*\s(?!\d)|$)/gs;

/** A text in parts of about the same length, none of them much longer than it may be. */
export function cutText(text: string, longest: number): string[] {
  const count = Math.ceil(text.length / longest);
  if (count < 2) return [text];
  const pieces = (text.match(SENTENCE_RE) ?? []).flatMap((sentence) =>
    sentence.length > longest ? (sentence.match(CLAUSE_RE) ?? []) : sentence,
  );
  const parts: string[] = new Array(count).fill("");
  let start = 0;
  for (const piece of pieces) {
    const middle = start + piece.length / 2;
    parts[Math.floor((middle / text.length) * count)] += piece;
    start += piece.length;
  }
  return parts.map((part) => part.trim()).filter((part) => part !== "");
}
