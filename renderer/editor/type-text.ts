import { EditorView } from "@codemirror/view";

/** Types at the caret as the person does: brackets, quotes and all that hears of typing do their part. */
export function typeText(view: EditorView, text: string): void {
  const { state } = view;
  const { from, to } = state.selection.main;
  const type = () =>
    state.update(state.replaceSelection(text), { userEvent: "input.type", scrollIntoView: true });
  const handlers = state.facet(EditorView.inputHandler);
  if (!handlers.some((handle) => handle(view, from, to, text, type))) view.dispatch(type());
}
