import { EditorView } from "@codemirror/view";

/**
 * Cut and copy take what is selected, and nothing else. The library would take the whole line at a caret, which may
 * be a long paragraph, and what was copied before would be gone.
 */
export const copiedWords = EditorView.domEventHandlers({ copy: hasNothing, cut: hasNothing });

function hasNothing(_event: ClipboardEvent, { state }: EditorView): boolean {
  return state.selection.ranges.every(({ empty }) => empty);
}
