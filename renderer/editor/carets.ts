import { EditorSelection, type EditorState, type Extension } from "@codemirror/state";
import { EditorView, layer, RectangleMarker, type ViewUpdate } from "@codemirror/view";

/**
 * Draws selections, and carets where there are several, as the browser itself knows only one. A single
 * caret is the browser's own: drawn here, it would have the text laid out twice at every letter.
 */
export const carets: Extension = [
  layer({
    above: true,
    class: "cm-cursorLayer",
    markers: (view) =>
      hasPlainCaret(view.state)
        ? []
        : view.state.selection.ranges.flatMap(({ head, assoc }) =>
            RectangleMarker.forRange(view, "cm-cursor", EditorSelection.cursor(head, assoc)),
          ),
    update(update, layer) {
      if (!isOutdated(update)) return false;
      // Begun anew, the blinking shows them where they have come to.
      if (layer.firstChild) {
        const hasFirst = layer.style.animationName === "cm-blink";
        layer.style.animationName = hasFirst ? "cm-blink2" : "cm-blink";
      }
      return true;
    },
  }),
  layer({
    above: false,
    class: "cm-selectionLayer",
    markers: (view) =>
      view.state.selection.ranges
        .filter(({ empty }) => !empty)
        .flatMap((range) => RectangleMarker.forRange(view, "cm-selectionBackground", range)),
    update: isOutdated,
  }),
  EditorView.editorAttributes.of(
    ({ state }): Record<string, string> =>
      hasPlainCaret(state) ? {} : { class: "cm-drawnCarets" },
  ),
  EditorView.theme({
    ".cm-line::selection, .cm-line ::selection": { backgroundColor: "transparent !important" },
    "&.cm-drawnCarets .cm-line": { caretColor: "transparent" },
    ".cm-cursorLayer:empty": { animation: "none !important" },
  }),
];

function hasPlainCaret({ selection: { ranges, main } }: EditorState): boolean {
  return ranges.length === 1 && main.empty;
}

function isOutdated({ docChanged, selectionSet, viewportChanged }: ViewUpdate): boolean {
  return docChanged || selectionSet || viewportChanged;
}
