import { ensureSyntaxTree, syntaxTree } from "@codemirror/language";
import type { EditorState, StateCommand, TransactionSpec } from "@codemirror/state";
import { listUnderlined } from "./hidden-text";
import { readLineStart } from "./line-start";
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
 * Marks the selected words, or takes their marks away when all of them are marked: those of each line by
 * themselves, as a format ends with its line. Blanks stay outside, and no marks stand within others of their kind.
 * Of words that were marked together the others keep their marks.
 */
export function toggleMarks(state: EditorState, before: string, after: string): TransactionSpec {
  const { main } = state.selection;
  const all = listMarked(state, main.from, main.to);
  const words = listSelectedWords(
    state,
    all.filter(({ format }) => format !== before),
  );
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
      .flatMap((one) => trim(state, one))
      .flatMap(({ from, to }) => [
        { from, insert: before },
        { from: to, insert: after },
      ]),
  ]);
  const anchor = changes.mapPos(first.from, 1);
  return { changes, selection: { anchor, head: Math.max(anchor, changes.mapPos(last.to, -1)) } };
}

/**
 * Enter among marked words, which keep their marks on both lines: they would count for nothing across a break.
 * `breakLine` are the commands that know how the line goes on.
 */
export function breakMarkedWords(...breakLine: StateCommand[]): StateCommand {
  return ({ state, dispatch }) => {
    const { head, empty } = state.selection.main;
    const isAmong = (from: number, to: number) =>
      from < head &&
      state.sliceDoc(from, head).trim() !== "" &&
      state.sliceDoc(head, to).trim() !== "";
    const around = listMarked(state, head, head).filter(
      ({ format, textFrom, textTo }) => format !== null && isAmong(textFrom, textTo),
    );
    if (!empty || state.selection.ranges.length > 1 || around.length === 0) return false;
    const closing = around.map(({ textTo, to }) => state.sliceDoc(textTo, to)).join("");
    const opening = around
      .map(({ from, textFrom }) => state.sliceDoc(from, textFrom))
      .reverse()
      .join("");
    const { text, from } = state.doc.lineAt(head);
    const [before, behind] = [text.slice(0, head - from), text.slice(head - from)];
    const parting = {
      changes: [
        { from: from + before.trimEnd().length, insert: closing },
        { from: head + behind.length - behind.trimStart().length, insert: opening },
      ],
      selection: { anchor: head + closing.length },
    };
    const parted = state.update(parting).state;
    const breakParted = (command: StateCommand) =>
      command({
        state: parted,
        dispatch({ changes, newSelection, newDoc }) {
          const { head } = newSelection.main;
          const anchor = head + newDoc.sliceString(head).indexOf(opening) + opening.length;
          const lineBreak = { changes, selection: { anchor }, sequential: true };
          dispatch(state.update(parting, lineBreak, { userEvent: "input", scrollIntoView: true }));
        },
      });
    return breakLine.some(breakParted);
  };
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
      if (!isWhole && format === null && name !== "Link") return;
      const [opening, closing] =
        format || name === "InlineCode"
          ? [node.firstChild, node.lastChild]
          : node.getChildren("LinkMark");
      const textFrom = opening?.to ?? from;
      marked.push({ from, to, textFrom, textTo: closing?.from ?? to, format, isWhole });
    },
  });
  return marked.sort((a, b) => a.to - a.from - (b.to - b.from));
}

/** The selected words of each line, together with the marks of others that are wholly among them. */
function listSelectedWords(state: EditorState, others: readonly Marked[]): Range[] {
  const { from, to } = state.selection.main;
  const words: Range[] = [];
  const [first, last] = [state.doc.lineAt(from).number, state.doc.lineAt(to).number];
  for (let number = first; number <= last; number++) {
    const line = state.doc.line(number);
    const isText = !listAround(state, line.to).some((name) => OTHER_LINES.has(name));
    if (first < last && !isText) continue;
    const start = Math.max(from, line.from + readLineStart(line.text).length);
    const whole = trim(state, { from: start, to: Math.min(to, line.to) });
    words.push(
      ...others.reduce((parts, other) => parts.flatMap((part) => fitBeside(part, other)), whole),
    );
  }
  return words.flatMap((part) => trim(state, part));
}

/** Has a part of the text end outside of other marks, or go on within them. */
function fitBeside({ from, to }: Range, other: Marked): Range[] {
  const { textFrom, textTo, isWhole, format } = other;
  if (to <= textFrom) return [{ from, to: Math.min(to, other.from) }];
  if (from >= textTo) return [{ from: Math.max(from, other.to), to }];
  const isAmong = from >= textFrom && to <= textTo;
  const isAll = from <= textFrom && to >= textTo;
  if (isWhole || isAll || (!isAmong && format === null)) {
    return [{ from: Math.min(from, other.from), to: Math.max(to, other.to) }];
  }
  if (isAmong) return [{ from, to }];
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

/** Without the blanks at its ends, and without punctuation where marks beside that would count for nothing. */
function trim(state: EditorState, { from, to }: Range): Range[] {
  const text = state.sliceDoc(from, to);
  const isWord = (place: number) => /[\p{L}\p{N}]/u.test(state.sliceDoc(place, place + 1));
  const [opening = ""] = (isWord(from - 1) ? /^[\s\p{P}\p{S}]+/u : /^\s+/).exec(text) ?? [];
  const rest = text.slice(opening.length);
  const [closing = ""] = (isWord(to) ? /[\s\p{P}\p{S}]+$/u : /\s+$/).exec(rest) ?? [];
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
