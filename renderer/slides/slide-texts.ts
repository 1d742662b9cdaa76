import { CALLOUT_MARK_RE } from "../markdown/callout-grammar";
import { findClosingFence } from "../markdown/fences";
import { readLineStart } from "../markdown/line-start";
import { isTableSeparatorLine, looksLikeTableRow, parseTableCells } from "../markdown/table";
import { type Direction, findDirection } from "../notes/text-direction";
import { TEMPLATE_HINT_RE } from "../templates/default-templates";
import { sayWords } from "./say-words";
import type { VerseSlide } from "./slides";
import { classifyVerseBlock, isCitationLine } from "./verse-slides";

/** What stands on a slide below its title. */
export interface SlideText {
  kind: "heading" | "point" | "text" | "row" | "code";
  /** In one line or more, without marks. */
  words: string;
  /** Its first line in the note, counted from 0. */
  line: number;
  /** Of a row: that of its table, as a row may begin with a Hebrew word and go on in English. */
  direction?: Direction | null;
}

/** What a note says, one thing after another: texts, the titles of its slides, and verses. */
type NotePart = SlideText | { kind: "title"; words: string; line: number } | VerseSlide;

interface NoteLine {
  text: string;
  line: number;
}

/** Code, up to its closing fence or the end of the note, code within a line, and escaped signs. */
const LITERAL_RE =
  /^[ \t>]*(?<fence>```|~~~).*?(?:\n[ \t>]*\k<fence>[`~]*[ \t]*$|(?!.))|`[^`\n]+`|\\./ms;
/**
 * Hidden notes, "%%…%%", and comments of HTML. What is literal is found, too, and stays. "%%" hides a heading
 * below it only from a line of its own to another, or a stray one would take whole slides away.
 */
const HIDDEN_RE = new RegExp(
  `(?<literal>${LITERAL_RE.source})|%%(?:(?!^#+ ).)*?%%(?!%)|^%%$.*?^%%$|<!--(?:(?!<!--).)*?-->`,
  "gms",
);

/** In letters. */
const LONGEST_HYMN_LINE = 60;

/** What breaks a line at its end, or at the beginning of the next. */
const MARKED_BREAK_RE = /(?:<br\s*\/?>[ \t]*| {2}|\\)\n|\n[ \t]*<br\s*\/?>/gi;
/** Before "II. Enoch", "A. Three hundred years" and "b) He was not". */
const OUTLINE_BREAK_RE = /(?:^|\n)(?=\s*(?:[IVX]+|[a-z])[.)]\s)/gi;
const QUOTE_MARKS_RE = /^(?:\s*>)+ ?/;
/** What says nothing in a talk. */
const SILENT_LINES = [
  /^(?:[-*+]|\d+[.)])?$/, // empty, or an item without words
  /^(?:([-*_])(?:\s*\1){2,}|={3,})$/, // a rule, or a line below a title
  /^\[\^[^[\]]+\]:/, // a footnote
  /^\[[^[\]]+\]:\s*<?(?:\w+:\/\/|data:|[./#])/, // where a link leads, or a picture itself
  /^#[\p{L}\p{N}_/-]+(?:\s+#[\p{L}\p{N}_/-]+)*$/u, // tags alone
  /^\*\*Audience:\*\*/, // of a sermon from the template: it knows who it is
  TEMPLATE_HINT_RE,
];

/** The lines of a text without what it hides, which may be several paragraphs. What that has emptied goes. */
export function listShownLines(text: string, firstLine: number): NoteLine[] {
  const written = text.split(/\r?\n/);
  const shown = text.replace(HIDDEN_RE, (source, literal) => {
    return literal ?? source.match(/\n[ \t>]*/g)?.join("") ?? "";
  });
  return shown
    .split(/\r?\n/)
    .map((text, i) => ({ text, line: firstLine + i }))
    .filter(({ text }, i) => text === written[i] || /[^\s>]/.test(text));
}

/** The lines of a note as a room reads them: without marks, and without what is meant for the preacher. */
export function readNoteParts(lines: readonly NoteLine[]): NotePart[] {
  const parts: NotePart[] = [];
  let i = 0;
  const lineAt = (place: number) => lines[place]?.text ?? "";
  function take(test: (text: string) => boolean): NoteLine[] {
    const start = i;
    while (i < lines.length && test(lineAt(i))) i++;
    return lines.slice(start, i);
  }
  function add(kind: SlideText["kind"] | "title", source: string, line: number): void {
    const words = sayWords(source);
    if (words) parts.push({ kind, words, line });
  }

  while (i < lines.length) {
    const { text, line } = lines[i] as NoteLine;
    const { heading, item, words } = readLine(text);
    const closingFence = findClosingFence(text);
    if (closingFence) {
      i++;
      for (const { text, line } of take((text) => !closingFence.test(text))) {
        parts.push({ kind: "code", words: text, line });
      }
      i++;
    } else if (isSilent(text)) {
      i++;
    } else if (isQuoted(text)) {
      const quotation = openQuotation(take(isQuoted));
      const source = isCitationLine(lineAt(i)) ? [lineAt(i)] : [];
      const verse = readVerse([...quotation.map(({ text }) => text), ...source], line);
      if (verse) i += source.length;
      const quoted = verse ? [verse] : readNoteParts(quotation.map(lowerHeading));
      for (const part of quoted) parts.push(part);
    } else if (heading) {
      // Behind its words may be more marks, or the name that other programs give it.
      const title = words.trimEnd().replace(/(?:\s#+|\{#[^{}\s]*\})$/, "");
      add(heading.trim().length > 2 ? "heading" : "title", title, line);
      i++;
    } else if (isTableSeparatorLine(lineAt(i + 1)) && looksLikeTableRow(text)) {
      const direction = findDirection(text + lineAt(i + 2)); // of its first word
      for (const { text, line } of take(looksLikeTableRow)) {
        if (isTableSeparatorLine(text)) continue;
        const words = sayWords(parseTableCells(text).filter(Boolean).join(" · "));
        if (words) parts.push({ kind: "row", words, line, direction });
      }
    } else {
      // Lines of an item are set in below its mark, but not those of a stanza with its number.
      const isStanza = /^\d/.test(item) && !readLine(lineAt(i - 1)).item;
      const isWhole = !item || isStanza;
      i++;
      const rest = take((next) => !beginsAnew(next) && (isWhole || /^(?:\s{2}|\t)/.test(next)));
      const all = [words, ...rest.map(({ text }) => text)];
      add(item ? "point" : "text", joinLines(all, isWhole), line);
    }
  }
  return parts;
}

/**
 * Lines as one text. Those of a hymn or an outline stay apart. Others were only broken to fit a page, unless
 * they have the marks of a break.
 */
function joinLines(lines: readonly string[], mayBeShort: boolean): string {
  const text = lines.join("\n").replace(MARKED_BREAK_RE, "<br>");
  const areShort = mayBeShort && lines.every((line) => line.length <= LONGEST_HYMN_LINE);
  if (areShort || !lines.some(goesOn)) return text.replaceAll("\n", "<br>");
  const isOutline = (text.match(OUTLINE_BREAK_RE)?.length ?? 0) > 1;
  return isOutline ? text.replace(OUTLINE_BREAK_RE, "<br>") : text;
}

/** Whether a line begins in the middle of a sentence, with a small letter. */
function goesOn(line: string): boolean {
  return /^\P{L}*\p{Ll}/u.test(line.replace(/<[^<>]*>|&\w+;/g, ""));
}

/** The lines of a quotation without their marks, and without what a recording says. */
function openQuotation(lines: readonly NoteLine[]): NoteLine[] {
  let isTranscript = false;
  return lines.flatMap(({ text, line }) => {
    const words = text.replace(QUOTE_MARKS_RE, "");
    const callout = CALLOUT_MARK_RE.exec(words)?.[1];
    if (callout) isTranscript = callout.toLowerCase() === "transcript";
    return isTranscript ? [] : [{ text: words, line }];
  });
}

/** The verse that a quotation holds. One that only names it leads in what follows. */
function readVerse([first = "", ...others]: string[], line: number): NotePart | null {
  const verse = classifyVerseBlock([first.replace(CALLOUT_MARK_RE, ""), ...others]);
  if (!verse) return null;
  const { ref } = verse;
  const words = sayWords(verse.text);
  const text = words.startsWith(ref) ? words.slice(ref.length).trim() : words; // a callout's title
  return text ? { ...verse, text, line } : { kind: "heading", words: ref, line };
}

/** In a quotation no heading begins a slide. The title of a callout is one, too. */
function lowerHeading({ text, line }: NoteLine): NoteLine {
  return { text: text.replace(CALLOUT_MARK_RE, "### ").replace(/^\s*##?(?=\s)/, "###"), line };
}

function beginsAnew(text: string): boolean {
  const { heading, item } = readLine(text);
  const isBlock = heading !== "" || item !== "" || findClosingFence(text) !== null;
  return isBlock || isSilent(text) || isQuoted(text) || looksLikeTableRow(text);
}

/** What a line begins with, and its words. In a text from Word "•", "o" and "§" mark points, with a tab behind. */
function readLine(text: string) {
  const line = text
    .trimStart()
    .replace(/^(?:•\s*|[o§]\t)/, "- ")
    .replace("\t", " ");
  const start = readLineStart(line);
  return { ...start, words: line.slice(start.length) };
}

function isSilent(text: string): boolean {
  const words = text.trim();
  return SILENT_LINES.some((line) => line.test(words));
}

function isQuoted(text: string): boolean {
  return text.trimStart().startsWith(">");
}
