import { type EditorState, Prec } from "@codemirror/state";
import { Decoration } from "@codemirror/view";
import { listHidden } from "./hidden-text";
import { decorateVisible } from "./visible-decorations";

/**
 * Keeps a comma in the row of the link or bold words before it, and a bracket with those behind: the library puts
 * invisible pictures beside what is hidden, at which the browser would begin another row.
 */
export const unbrokenWords = [
  // As a whole, whatever is marked among them: a link that is cut in two would light up in part.
  Prec.lowest(
    decorateVisible(({ state, visibleRanges }) =>
      Decoration.set(
        visibleRanges
          .flatMap(({ from, to }) => listJoined(state, from, to))
          .map(({ from, to }) => unbroken.range(from, to)),
      ),
    ),
  ),
  Prec.highest(
    decorateVisible(({ state, visibleRanges }) =>
      Decoration.set(
        visibleRanges
          .flatMap(({ from, to }) => listJoined(state, from, to))
          .filter(({ firstWord, lastWord }) => firstWord < lastWord)
          .map(({ firstWord, lastWord }) => breaking.range(firstWord, lastWord)),
      ),
    ),
  ),
];

const unbroken = Decoration.mark({ class: "cm-unbroken" });
/** Its rows may begin at each word but the last one. */
const breaking = Decoration.mark({ class: "cm-breaking" });
/** With its accents. */
const LONGEST_LETTER = 10;
/** A longer one, or a sentence in Chinese, may need several rows. */
const LONGEST_WORD = 20;

interface MarkedWords {
  from: number;
  to: number;
  /** Where the first one in sight begins, and where the last one ends. */
  textFrom: number;
  textTo: number;
}

/** Marked words with the letters that stand right beside them. */
function listJoined(state: EditorState, start: number, end: number) {
  return listMarkedWords(state, start, end).flatMap(({ from, to, textTo }) => {
    const line = state.doc.lineAt(from);
    const textBefore = state.sliceDoc(Math.max(from - LONGEST_LETTER, line.from), from);
    const textBehind = state.sliceDoc(to, Math.min(to + LONGEST_LETTER, line.to));
    const [before = ""] = /[^\s\p{M}]\p{M}*$/u.exec(textBefore) ?? [];
    const [behind = ""] = /^[^\s\p{M}]\p{M}*/u.exec(textBehind) ?? [];
    const lastWord = from + state.sliceDoc(from, textTo).lastIndexOf(" ") + 1;
    if (before + behind === "" || textTo - lastWord > LONGEST_WORD) return [];
    return [{ from: from - before.length, to: to + behind.length, firstWord: from, lastWord }];
  });
}

/** Links and words of a format with all their marks. Those that touch are one. */
export function listMarkedWords(state: EditorState, from: number, to: number): MarkedWords[] {
  const marks = listHidden(state, from, to)
    .filter(({ kind }) => kind === "format" || kind === "link")
    .sort((a, b) => a.from - b.from);
  const words: MarkedWords[] = [];
  let depth = 0;
  for (const { from, to, isClosing } of marks) {
    const last = words.at(-1);
    if (last && (depth > 0 || from === last.to)) {
      if (from > last.to) {
        if (last.textTo === last.textFrom) last.textFrom = last.to;
        last.textTo = from;
      }
      last.to = to;
    } else words.push({ from, to, textFrom: to, textTo: to });
    depth = Math.max(depth + (isClosing ? -1 : 1), 0);
  }
  return words;
}
