import { EditorState, Transaction } from "@codemirror/state";
import { listMarked, type Marked } from "./marked-words";

/**
 * Who types over words, or deletes them, sees no marks. Where only one of a pair is selected, the words that are
 * left keep both, and without any words both go. What is typed looks like the first word that it replaces.
 */
export const wholeMarks = EditorState.transactionFilter.of((transaction) => {
  const { startState, changes, docChanged } = transaction;
  const { main, ranges } = startState.selection;
  const isWritten = transaction.isUserEvent("input") || transaction.isUserEvent("delete");
  if (!docChanged || !isWritten || main.empty || ranges.length > 1) return transaction;
  const typed: string[] = [];
  changes.iterChanges((from, to, _fromNow, _toNow, insert) => {
    if (from === main.from && to === main.to) typed.push(insert.toString());
  });
  const [text] = typed;
  const mended = text === undefined ? null : mendMarks(startState, main.from, main.to, text);
  if (!mended) return transaction;
  return {
    ...mended,
    effects: transaction.effects,
    userEvent: transaction.annotation(Transaction.userEvent),
    scrollIntoView: transaction.scrollIntoView,
  };
});

/** Puts a text in the place of others; `null` when that cuts no pair of marks in two. */
function mendMarks(state: EditorState, from: number, to: number, text: string) {
  const marked = listMarked(state, from, to);
  const begun = marked.filter(
    (one) => one.from < from && one.textFrom <= from && from <= one.textTo && one.to <= to,
  );
  const ended = marked.filter(
    (one) => from <= one.from && one.textFrom <= to && to <= one.textTo && to < one.to,
  );
  if (begun.length + ended.length === 0) return null;
  const isWord = text.trim() !== "" && !text.includes("\n");
  const goesOn = ({ format }: Marked) =>
    format !== null && [begun, ended].every((all) => all.some((one) => one.format === format));
  const isBare = (one: Marked) => one.textFrom === from && !(isWord && one.format !== null);
  const closing = begun.filter((one) => !isBare(one) && !goesOn(one));
  const opening = ended.filter((one) => one.textTo > to && !goesOn(one));
  const closeBefore = closing.filter(({ format }) => !isWord || format === null);
  const closeBehind = closing.filter((one) => !closeBefore.includes(one));
  const readClosing = (all: Marked[]) =>
    all.map((one) => state.sliceDoc(one.textTo, one.to)).join("");
  const readOpening = (one: Marked) => state.sliceDoc(one.from, one.textFrom);

  // Marks count only beside words: blanks stay outside of them.
  const start = Math.min(from, ...begun.filter(isBare).map((one) => one.from));
  const end = Math.max(to, ...ended.filter((one) => one.textTo === to).map((one) => one.to));
  const line = { from: state.doc.lineAt(start).from, to: state.doc.lineAt(end).to };
  const [blanksBefore = ""] =
    (closeBefore.length > 0 && /\s*$/.exec(state.sliceDoc(line.from, start))) || [];
  const [blanksBehind = ""] =
    (opening.length > 0 && /^\s*/.exec(state.sliceDoc(end, line.to))) || [];
  const before = readClosing(closeBefore) + blanksBefore + text;
  const behind =
    readClosing(closeBehind) + blanksBehind + opening.reverse().map(readOpening).join("");
  const place = start - blanksBefore.length;
  return {
    changes: { from: place, to: end + blanksBehind.length, insert: before + behind },
    selection: { anchor: place + before.length },
  };
}
