import { findClosingFence } from "../markdown/fences";
import { sayWords } from "../markdown/inline-markdown";
import { isTableSeparatorLine, looksLikeTableRow, parseTableCells } from "../markdown/table";
import { SERMON_QUESTIONS } from "../templates/default-templates";

/** What stands on a slide below its title, in the order of the note. */
export interface SlideText {
  kind: "heading" | "point" | "text" | "row" | "code";
  words: string;
  /** Its line in the note, counted from 0. */
  line: number;
}

export interface NoteLine {
  text: string;
  line: number;
}

/** In letters. */
const LONGEST_HYMN_LINE = 60;

const HEADING_RE = /^\s*#{1,6}\s+/;
const LIST_MARK_RE = /^\s*(?:[-*+]|\d+[.)])(?:\s+|$)/;
/** "II. Enoch", "A. Three hundred years", "b) He was not" */
const OUTLINE_MARK_RE = /^\s*(?:[IVX]+|[a-z])[.)]\s/i;
const TASK_BOX_RE = /^\[[ x]\]\s+/i;
const QUOTE_MARKS_RE = /^(?:\s*>)+ ?/;
const CALLOUT_RE = /^\s*\[!([^[\]]*)\][+-]?\s*/;
/** What says nothing in a talk. */
const SILENT_LINES = [
  /^\s*$/,
  /^\s*(?:([-*_])(?:\s*\1){2,}|={3,})\s*$/, // a rule, or a line below a title
  /^\s*\[\^[^[\]]+\]:/, // a footnote
  /^\s*\[[^[\]]+\]:\s*<?(?:\w+:\/\/|[./#])/, // where a link leads: "[1]: https://…"
  /^\s*#[\p{L}\p{N}_/-]+(?:\s+#[\p{L}\p{N}_/-]+)*\s*$/u, // tags alone
  /^\*\*Audience:\*\*/, // of a sermon from the template: it knows who it is
];

/** The lines of a note as the room reads them: without marks, and without what is meant for the preacher. */
export function readSlideTexts(lines: readonly NoteLine[]): SlideText[] {
  const texts: SlideText[] = [];
  let i = 0;
  const lineAt = (place: number) => lines[place]?.text ?? "";
  function take(test: (text: string) => boolean): NoteLine[] {
    const start = i;
    while (i < lines.length && test(lineAt(i))) i++;
    return lines.slice(start, i);
  }
  function add(kind: SlideText["kind"], source: string, line: number): void {
    const said = sayWords(source);
    const words = kind === "text" || kind === "point" ? said : said.replaceAll("\n", " ");
    if (words) texts.push({ kind, words, line });
  }

  while (i < lines.length) {
    const { text, line } = lines[i] as NoteLine;
    const closingFence = findClosingFence(text);
    if (closingFence) {
      i++;
      const code = take((text) => !closingFence.test(text));
      i++;
      texts.push(...code.map(({ text, line }) => ({ kind: "code" as const, words: text, line })));
    } else if (isSilent(text)) {
      i++;
    } else if (isQuoted(text)) {
      texts.push(...readQuotation(take(isQuoted)));
    } else if (HEADING_RE.test(text)) {
      add("heading", text.replace(HEADING_RE, "").replace(/\s+#+\s*$/, ""), line);
      i++;
    } else if (isTableSeparatorLine(lineAt(i + 1)) && looksLikeTableRow(text)) {
      for (const { text, line } of take(looksLikeTableRow)) {
        if (isTableSeparatorLine(text)) continue;
        add("row", parseTableCells(text).filter(Boolean).join(" · "), line);
      }
    } else {
      i++;
      const isPoint = LIST_MARK_RE.test(text);
      // Lines of an item are set in below its mark; any other one is a text of its own.
      const rest = take((next) => !beginsAnew(next) && (!isPoint || /^\s{2}/.test(next)));
      const words = [text.replace(LIST_MARK_RE, "").replace(TASK_BOX_RE, ""), ...rest.map(textOf)];
      add(isPoint ? "point" : "text", joinLines(words, !isPoint), line);
    }
  }
  return texts;
}

/**
 * Lines as one text. Those of a hymn or an outline stay apart. Longer ones were only broken to fit a page,
 * unless they end with the marks of a break.
 */
function joinLines(lines: readonly string[], mayBeHymn: boolean): string {
  const isHymn = mayBeHymn && lines.every((line) => line.length <= LONGEST_HYMN_LINE);
  const isOutline = lines.filter((line) => OUTLINE_MARK_RE.test(line)).length > 1;
  const last = lines.length - 1;
  const hasBreak = (line: string, i: number) =>
    i < last &&
    (isHymn || / {2}$|\\$/.test(line) || (isOutline && OUTLINE_MARK_RE.test(lines[i + 1] ?? "")));
  return lines
    .map((line, i) => (hasBreak(line, i) ? `${line.replace(/\\$/, "")}<br>` : line))
    .join(" ");
}

/** Whether the lines of a quotation are what a recording says. */
export function isTranscript(firstLine: string): boolean {
  return (
    CALLOUT_RE.exec(firstLine.replace(QUOTE_MARKS_RE, ""))?.[1]?.toLowerCase() === "transcript"
  );
}

/** A quotation, or callouts one below the other, each with its title as a heading. */
function readQuotation(lines: readonly NoteLine[]): SlideText[] {
  let isShown = true;
  const inner = lines.flatMap(({ text, line }) => {
    const words = text.replace(QUOTE_MARKS_RE, "");
    if (!CALLOUT_RE.test(words)) return isShown ? { text: words, line } : [];
    isShown = !isTranscript(text);
    const title = words.replace(CALLOUT_RE, "");
    return isShown ? { text: title && `### ${title}`, line } : [];
  });
  return readSlideTexts(inner);
}

function beginsAnew(text: string): boolean {
  return (
    isSilent(text) ||
    isQuoted(text) ||
    HEADING_RE.test(text) ||
    LIST_MARK_RE.test(text) ||
    looksLikeTableRow(text) ||
    findClosingFence(text) !== null
  );
}

function isSilent(text: string): boolean {
  return SILENT_LINES.some((line) => line.test(text)) || SERMON_QUESTIONS.has(text.trim());
}

function isQuoted(text: string): boolean {
  return text.trimStart().startsWith(">");
}

function textOf({ text }: NoteLine): string {
  return text;
}
