import { isolateHistory } from "@codemirror/commands";
import type { EditorState, StateCommand, TransactionSpec } from "@codemirror/state";
import type { KeyBinding } from "@codemirror/view";
import { endOuterMarks, takeMarksAlong } from "./marked-blanks";
import { listMarked, toggleMarks } from "./marked-words";
import { wrapSelection } from "./text-operations";

/** What keys put round words. */
export const FORMATS = [
  { key: "Mod-b", before: "**", after: "**", placeholder: "bold" },
  { key: "Mod-i", before: "*", after: "*", placeholder: "italic" },
  { key: "Mod-u", before: "<u>", after: "</u>", placeholder: "underline" },
  { key: "Mod-Shift-x", before: "~~", after: "~~", placeholder: "strike" },
];

export function makeFormattingKeymap(): readonly KeyBinding[] {
  return FORMATS.map(({ key, before, after, placeholder }) => ({
    key,
    run: wrapOrToggleCommand(before, after, placeholder),
    preventDefault: true,
  }));
}

/**
 * Puts marks round the selection, or takes them away where it has them already. Behind the last word
 * between them the caret goes on outside.
 */
export function wrapOrToggleCommand(
  before: string,
  after: string,
  placeholder: string,
): StateCommand {
  return ({ state: startState, dispatch }) => {
    // Undo takes back the marks, and not the word that was typed before them.
    const annotations = isolateHistory.of("full");
    const ended = startState.selection.main.empty ? endOuterMarks(startState, before) : null;
    if (ended) {
      dispatch(startState.update(ended, { annotations }));
      return true;
    }
    const taken = takeMarksAlong(startState) ?? {};
    const { state } = startState.update(taken);
    const { from, to, empty } = state.selection.main;
    const hasMarks = state.sliceDoc(from, to).includes(before);
    const change =
      stepOverMark(state, before, after) ??
      stepIntoWords(state, before) ??
      (hasMarks ? null : unwrapSelection(state, before, after)) ??
      (empty
        ? (leaveWordPlain(state, before, after) ?? wrapSelection(state, before, after, placeholder))
        : toggleMarks(state, before, after, state.selection.main));
    const toggled = startState.update(taken, { ...change, sequential: true, annotations });
    const isMoved = toggled.newDoc.eq(startState.doc);
    dispatch(isMoved ? startState.update({ selection: toggled.newSelection }) : toggled);
    return true;
  };
}

/** Removes the marks just outside the selection, or those at its ends; `null` where there are none. */
export function unwrapSelection(
  state: EditorState,
  before: string,
  after: string,
): TransactionSpec | null {
  const { from, to } = state.selection.main;
  const start = from - before.length;
  // Of "**a *b***" the asterisks round "a" don't belong together.
  const [opening = ""] = /([*~])\1*$/.exec(state.sliceDoc(Math.max(from - 3, 0), from)) ?? [];
  const [closing = ""] = /^([*~])\1*/.exec(state.sliceDoc(to, to + 3)) ?? [];
  if (
    start >= 0 &&
    opening === closing &&
    state.sliceDoc(start, from) === before &&
    state.sliceDoc(to, to + after.length) === after
  ) {
    return {
      changes: [
        { from: start, to: from },
        { from: to, to: to + after.length },
      ],
      selection: { anchor: start, head: start + to - from },
    };
  }

  const text = state.sliceDoc(from, to);
  const inner = text.slice(before.length, text.length - after.length);
  if (text !== before + inner + after) return null;
  return {
    changes: { from, to, insert: inner },
    selection: { anchor: from, head: from + inner.length },
  };
}

/**
 * Goes behind the mark at the caret when it ends what began before the caret, and takes along the blank that was
 * typed before it; `null` otherwise. Marks round blanks alone go.
 */
function stepOverMark(state: EditorState, before: string, after: string): TransactionSpec | null {
  const { head, empty } = state.selection.main;
  const { from, text } = state.doc.lineAt(head);
  const isAtEnd = before === after ? isAtClosingMark : isAtClosingTag;
  const place = head - from;
  const [blanks = ""] = /\s*$/.exec(text.slice(0, place)) ?? [];
  const end = head - blanks.length;
  const start = end - before.length;
  if (!empty) return null;
  if (isAtEnd(text, place, after, before)) {
    return {
      changes: [
        { from: end, to: head },
        { from: head + after.length, insert: blanks },
      ],
      selection: { anchor: head + after.length },
      scrollIntoView: true,
    };
  }
  const isRoundBlanks =
    blanks !== "" &&
    state.sliceDoc(start, end) === before &&
    text.startsWith(after, place) &&
    !isAtEnd(text, start - from, after, before);
  if (!isRoundBlanks) return null;
  const changes = [
    { from: start, to: end },
    { from: head, to: head + after.length },
  ];
  return { changes, selection: { anchor: head - before.length } };
}

/** Goes back into the marked words that the caret is right beside, or out before them. */
function stepIntoWords(state: EditorState, before: string): TransactionSpec | null {
  const { head, empty } = state.selection.main;
  const beside = (empty ? listMarked(state, head, head) : []).find(
    ({ from, to, textFrom, format }) => format === before && [from, to, textFrom].includes(head),
  );
  if (!beside) return null;
  const { from, to, textFrom, textTo } = beside;
  const anchor = head === to ? textTo : head === from ? textFrom : from;
  return { selection: { anchor }, scrollIntoView: true };
}

/** Takes the marks from the word that the caret is in, when it is among marked ones. */
function leaveWordPlain(state: EditorState, before: string, after: string): TransactionSpec | null {
  const { head } = state.selection.main;
  const word = state.wordAt(head);
  const isAmong = listMarked(state, head, head).some(
    ({ format, textFrom, textTo }) => format === before && textFrom < head && head < textTo,
  );
  if (!word || !isAmong) return null;
  const { changes } = toggleMarks(state, before, after, word);
  return changes ? { changes } : null;
}

function isAtClosingTag(text: string, place: number, after: string, before: string): boolean {
  const opening = text.slice(0, place).lastIndexOf(before);
  const inner = text.slice(opening + before.length, place);
  return opening >= 0 && inner !== "" && !inner.includes(after) && text.startsWith(after, place);
}

/** For marks that begin and end with the same signs, which pair off from the line's start. */
function isAtClosingMark(text: string, place: number, mark: string): boolean {
  // One asterisk of two is no mark of its own, but one of three is.
  const hasMark = (signs: string) =>
    signs[0] === mark[0] && (mark.length === 1 ? signs.length % 2 === 1 : signs.length > 1);
  let isOpen = false;
  for (const { 0: signs, index } of text.matchAll(/\\.|\*+|~+/g)) {
    const end = index + signs.length;
    if (end > place) {
      return isOpen && index <= place && hasMark(signs) && hasMark(signs.slice(place - index));
    }
    const isBetweenBlanks = /^\s*$/.test((text[index - 1] ?? "") + (text[end] ?? "")); // as in a list
    if (hasMark(signs) && !isBetweenBlanks) isOpen = !isOpen;
  }
  return false;
}
