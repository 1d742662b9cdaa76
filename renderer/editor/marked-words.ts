import { ensureSyntaxTree, syntaxTree } from "@codemirror/language";
import type { EditorState, TransactionSpec } from "@codemirror/state";
import { readLineStart } from "../markdown/line-start";
import { listUnderlined } from "./hidden-text";
import { listAround } from "./markdown";
import { listWikiLinks } from "./wiki-links";

interface Range {
  from: number;
  to: number;
}

/** Words with the marks round them, such as bold ones or a link. */
export interface Marked extends Range {
  textFrom: number;
  textTo: number;
  /** The opening mark that a key would write; `null` for what isn't a format. */
  format: string | null;
  /** Whether marks have no place among its words. */
  isWhole: boolean;
}

const FORMAT_NODES: Readonly<Record<string, string>> = {
  StrongEmphasis: "**",
  Emphasis: "*",
  Strikethrough: "~~",
};
const WHOLE_NODES: ReadonlySet<string> = new Set(["InlineCode", "Image", "Autolink", "URL"]);
/** Lines that are no text. */
const OTHER_LINES: ReadonlySet<string> = new Set(["FencedCode", "Table", "HorizontalRule"]);
const PARSE_TIMEOUT_MS = 100;

/**
 * Marks the words of a range, or takes their marks away when all of them are marked: those of each line by
 * themselves, as a format ends with its line. Blanks stay outside, and no marks stand within others of their kind.
 * Of words that were marked together the others keep their marks.
 */
export function toggleMarks(
  state: EditorState,
  before: string,
  after: string,
  range: Range,
): TransactionSpec {
  const all = listMarked(state, range.from, range.to);
  const others = all.filter(({ format }) => format !== before);
  const words = listWords(state, range, before, others);
  const [first, last] = [words[0], words.at(-1)];
  if (!first || !last) return {};
  const marked = all.filter(
    ({ format, from, to }) =>
      format === before && words.some((one) => from <= one.to && one.from <= to),
  );
  const isMarked = words.every((one) =>
    marked.some(({ from, to }) => from <= one.from && one.to <= to),
  );
  const wanted = isMarked ? subtract(marked, words) : unite([...marked, ...words]);
  const changes = state.changes([
    ...marked.flatMap(({ from, to, textFrom, textTo }) => [
      { from, to: textFrom },
      { from: textTo, to },
    ]),
    ...wanted
      .flatMap((one) => trim(state, before, one))
      .flatMap(({ from, to }) => [
        { from, insert: before },
        { from: to, insert: after },
      ]),
  ]);
  const anchor = changes.mapPos(first.from, 1);
  const head = Math.max(anchor, changes.mapPos(last.to, -1));
  return { changes, selection: { anchor, head } };
}

/** What is marked in the lines of a range, the innermost first. */
export function listMarked(state: EditorState, start: number, end: number): Marked[] {
  const { from, to } = { from: state.doc.lineAt(start).from, to: state.doc.lineAt(end).to };
  const marked: Marked[] = [
    ...listUnderlined(state, from, to).map((tags) => ({ ...tags, format: "<u>", isWhole: false })),
    ...listWikiLinks(state, from, to).map((link) => ({ ...link, format: null, isWhole: true })),
  ];
  const tree = ensureSyntaxTree(state, to, PARSE_TIMEOUT_MS) ?? syntaxTree(state);
  tree.iterate({
    from,
    to,
    enter({ name, from, to, node }) {
      const format = FORMAT_NODES[name] ?? null;
      const isWhole = WHOLE_NODES.has(name);
      if (format === null && !isWhole && name !== "Link") return;
      const [opening, closing] = format
        ? [node.firstChild, node.lastChild]
        : node.getChildren(isWhole ? "CodeMark" : "LinkMark");
      const textFrom = opening?.to ?? from;
      marked.push({ from, to, textFrom, textTo: closing?.from ?? to, format, isWhole });
    },
  });
  return marked.sort((a, b) => a.to - a.from - (b.to - b.from));
}

/** A range with the marks that have nothing but its words between them. */
export function addOwnMarks(state: EditorState, range: Range): Range {
  return listMarked(state, range.from, range.to)
    .filter(({ format }) => format !== null)
    .reduce(
      ({ from, to }, one) =>
        one.textFrom === from && one.textTo === to ? { from: one.from, to: one.to } : { from, to },
      range,
    );
}

/** The words of each line in a range, together with the marks of others that are wholly among them. */
function listWords(
  state: EditorState,
  { from, to }: Range,
  format: string,
  others: readonly Marked[],
): Range[] {
  const words: Range[] = [];
  const [first, last] = [state.doc.lineAt(from).number, state.doc.lineAt(to).number];
  for (let number = first; number <= last; number++) {
    const line = state.doc.line(number);
    const isText = !listAround(state, line.to).some((name) => OTHER_LINES.has(name));
    if (first < last && !isText) continue;
    const start = Math.max(from, line.from + readLineStart(line.text).length);
    const whole = trim(state, format, { from: start, to: Math.min(to, line.to) });
    words.push(
      ...others.reduce(
        (parts, other) => parts.flatMap((part) => fitBeside(part, other, format)),
        whole,
      ),
    );
  }
  return words.flatMap((part) => trim(state, format, part));
}

/** Has a part of the text end outside of other marks, or go on within them. */
function fitBeside({ from, to }: Range, other: Marked, mark: string): Range[] {
  const { textFrom, textTo, isWhole, format } = other;
  if (to <= textFrom) return [{ from, to: Math.min(to, other.from) }];
  if (from >= textTo) return [{ from: Math.max(from, other.to), to }];
  const isAll = from <= textFrom && to >= textTo;
  // Before a letter asterisks count beside another one, and not beside a tag: tags go outside.
  const isOutside = isWhole || (isAll && mark === "<u>");
  if (!isOutside && from >= textFrom && to <= textTo) return [{ from, to }];
  if (format === "<u>" && from >= other.from && to <= other.to) {
    return [{ from: Math.max(from, textFrom), to: Math.min(to, textTo) }];
  }
  if (isWhole || isAll || format === null) {
    return [{ from: Math.min(from, other.from), to: Math.max(to, other.to) }];
  }
  return from < textFrom
    ? [
        { from, to: other.from },
        { from: textFrom, to },
      ]
    : [
        { from, to: textTo },
        { from: other.to, to },
      ];
}

/**
 * Without the blanks at its ends, and without punctuation where marks beside that would count for nothing. Tags
 * count everywhere.
 */
function trim(state: EditorState, format: string, { from, to }: Range): Range[] {
  const text = state.sliceDoc(from, to);
  const isWord = (place: number) =>
    format !== "<u>" && /[\p{L}\p{N}]/u.test(state.sliceDoc(place, place + 1));
  const [opening = ""] =
    (isWord(from - 1) ? /^(?:<\/?u>|[\s\p{P}\p{S}])+/u : /^(?:<\/u>|\s)+/).exec(text) ?? [];
  const rest = text.slice(opening.length);
  const [closing = ""] =
    (isWord(to) ? /(?:<\/?u>|[\s\p{P}\p{S}])+$/u : /(?:<u>|\s)+$/).exec(rest) ?? [];
  const length = rest.length - closing.length;
  const start = from + opening.length;
  return length > 0 ? [{ from: start, to: start + length }] : [];
}

/** Ranges that overlap or touch become one. */
function unite(ranges: readonly (Range | Marked)[]): Range[] {
  const united: (Range & { end: number })[] = [];
  for (const range of ranges.toSorted((a, b) => a.from - b.from)) {
    const text = "textFrom" in range ? { from: range.textFrom, to: range.textTo } : range;
    const last = united.at(-1);
    if (last && range.from <= last.end) {
      last.to = Math.max(last.to, text.to);
      last.end = Math.max(last.end, range.to);
    } else united.push({ ...text, end: range.to });
  }
  return united;
}

/** What is left of marked words without some of them. */
function subtract(marked: readonly Marked[], words: readonly Range[]): Range[] {
  const all = marked.map(({ textFrom, textTo }) => ({ from: textFrom, to: textTo }));
  return words.reduce(
    (left, word) =>
      left
        .flatMap(({ from, to }) => [
          { from, to: Math.min(to, word.from) },
          { from: Math.max(from, word.to), to },
        ])
        .filter(({ from, to }) => from < to),
    all,
  );
}
