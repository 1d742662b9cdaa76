import type { EditorState, StateCommand, TransactionSpec } from "@codemirror/state";
import type { KeyBinding } from "@codemirror/view";
import { wrapSelection } from "./text-operations";

export function makeFormattingKeymap(): readonly KeyBinding[] {
  return [
    { key: "Mod-b", run: wrapOrToggleCommand("**", "**", "bold"), preventDefault: true },
    { key: "Mod-i", run: wrapOrToggleCommand("*", "*", "italic"), preventDefault: true },
    { key: "Mod-u", run: wrapOrToggleCommand("<u>", "</u>", "underline"), preventDefault: true },
    { key: "Mod-Shift-x", run: wrapOrToggleCommand("~~", "~~", "strike"), preventDefault: true },
  ];
}

/** Puts marks round the selection, or takes them away where it has them already. */
export function wrapOrToggleCommand(
  before: string,
  after: string,
  placeholder: string,
): StateCommand {
  return ({ state, dispatch }) => {
    const unwrapped = unwrapSelection(state, before, after);
    dispatch(state.update(unwrapped ?? wrapSelection(state, before, after, placeholder)));
    return true;
  };
}

/** Removes the marks just outside the selection, or those at its ends; `null` where there are none. */
function unwrapSelection(
  state: EditorState,
  before: string,
  after: string,
): TransactionSpec | null {
  const { from, to } = state.selection.main;
  const start = from - before.length;
  if (
    start >= 0 &&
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
