import { EditorView } from "@codemirror/view";
import { isPressed } from "./tables/table-guard";

/**
 * Keeps the caret where it was when a dialog gives the focus back. The browser sets it at the top of the
 * text, and what is typed right then would stand there.
 */
export const returnedFocus = EditorView.domEventHandlers({
  focus(_, view) {
    const { activeElement } = view.root;
    if (activeElement === view.contentDOM && !isPressed(view)) view.focus();
  },
});
