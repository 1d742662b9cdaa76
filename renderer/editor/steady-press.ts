import { EditorView } from "@codemirror/view";

/** How far a hand may tremble, in px. */
const TREMBLE = 4;

/**
 * Has a press mean the words that were under the pointer. The marks in a callout's line show as soon as the
 * caret is there, and push its words along: a trembling hand would select some, a double click others.
 */
export const steadyPress = EditorView.domEventHandlers({
  mousedown({ clientX, clientY, detail, target }, view) {
    const pressing = new AbortController();
    const options = { capture: true, signal: pressing.signal };
    const hold = (event: MouseEvent) => {
      const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      if (distance < TREMBLE) event.stopImmediatePropagation();
      else pressing.abort();
    };
    window.addEventListener("mousemove", hold, options);
    window.addEventListener("mouseup", () => pressing.abort(), options);

    const isInCallout = (target as Element).closest(".cm-callout") !== null;
    const { state } = view;
    const word = isInCallout && detail === 2 ? state.wordAt(state.selection.main.head) : null;
    if (word) view.dispatch({ selection: word, userEvent: "select.pointer" });
    return word !== null;
  },
});
