import type { SlideText } from "./slide-texts";
import type { SectionSlide } from "./slides";

/** In letters. What stands on a page can be read from the back of the room. */
const SECTION_CHAR_BUDGET = 700;
const MAX_BULLETS_PER_SLIDE = 5;
/** A shorter line takes as much room. */
const CHARS_IN_ROW = 70;
/** In texts. More short lines in a row are a song with an empty line between any two. */
const LONGEST_LEAD = 4;
/** "Verse 2", "[Chorus]" or "The Second Lesson": a short line without a mark at its end. "Amen" ends a prayer. */
const NAME_RE = /^(?!am[eé]n$).{0,29}[\p{L}\p{M}\p{N})\]]$/iu;

/** A section in pages. Only the first has its title. */
export function paginateSection(section: SectionSlide): SectionSlide[] {
  let page = { ...section, texts: [] as SlideText[] };
  const pages = [page];
  for (const text of section.texts.flatMap(cutLongText)) {
    const lead = findLead(page.texts);
    if (lead > 0 && !fits([...page.texts, text])) {
      const texts = page.texts.splice(lead); // it goes with what it leads in
      page = { kind: "section", title: "", texts, line: (texts[0] ?? text).line };
      pages.push(page);
    }
    page.texts.push(text);
  }
  return pages;
}

function fits(texts: readonly SlideText[]): boolean {
  const points = texts.filter(({ kind }) => kind === "point");
  const size = texts.reduce((sum, { words }) => sum + sizeOf(words), 0);
  return points.length <= MAX_BULLETS_PER_SLIDE && size <= SECTION_CHAR_BUDGET;
}

/** Where on a page the texts begin that lead in what follows them. */
function findLead(texts: readonly SlideText[]): number {
  const start = texts.findLastIndex((text) => !leadsIn(text)) + 1;
  return texts.length - start > LONGEST_LEAD ? texts.length : start;
}

/** A colon counts only behind a single line, as stanzas end with one, too. */
function leadsIn({ kind, words }: SlideText): boolean {
  return kind === "heading" || /^.*[:：]$/.test(words) || (kind === "text" && NAME_RE.test(words));
}

function cutLongText(text: SlideText): SlideText[] {
  return cutText(text.words, SECTION_CHAR_BUDGET).map((words) => ({
    ...text,
    words: words.trimEnd(),
  }));
}

/** Between stanzas, lines that end sentences, other lines, sentences, their parts and words: the first are best. */
const CUTS = [
  /(?<=\n\n)/,
  /(?<=[.!?]["'”’)]{0,2}\n)/,
  /(?<=\n)/,
  /(?<=[.!?؟۔।׃]["'”’)]{0,2}\s|[。！？][”’」』）]{0,2})(?![\d”’」』）])/,
  /(?<=[;:,؛،]["'”’)]{0,2}\s|[；：，])(?!\d)/,
  /(?<=\s)/,
];

/** A text in as few parts as fit, each about as long as the others. */
export function cutText(text: string, largest: number, [cut, ...finerCuts] = CUTS): string[] {
  const size = sizeOf(text);
  if (size <= largest || !cut) return [text];
  const pieces = text.split(cut).flatMap((piece) => cutText(piece, largest, finerCuts));
  for (let count = Math.ceil(size / largest); ; count = Math.ceil(count * 1.1)) {
    const parts: string[] = new Array(count).fill("");
    let start = 0;
    for (const piece of pieces) {
      const middle = start + piece.length / 2;
      parts[Math.floor((middle / text.length) * count)] += piece;
      start += piece.length;
    }
    const areSmall = parts.every((part) => sizeOf(part) <= largest);
    if (areSmall || count >= pieces.length) return parts.filter((part) => part !== "");
  }
}

function sizeOf(text: string): number {
  const sizes = text
    .trimEnd()
    .split("\n")
    .map((line) => Math.max(countLetters(line), CHARS_IN_ROW));
  return sizes.reduce((sum, size) => sum + size);
}

/** Chinese, Japanese and Korean ones, which take twice as much room. */
const WIDE_RE = /[\u2e80-\ud7ff\uf900-\ufaff\ufe30-\uff60]/g;

/** How many letters of the usual width take as much room as a line. */
export function countLetters(line: string): number {
  return line.length + (line.match(WIDE_RE)?.length ?? 0);
}
