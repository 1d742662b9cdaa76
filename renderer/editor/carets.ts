import type { Extension } from "@codemirror/state";
import { drawSelection, EditorView, ViewPlugin } from "@codemirror/view";

const BLINK_MS = 600;

/**
 * Draws all carets and selections, as the browser itself knows only one. They blink by a timer: the
 * library's animation, begun anew at each key, has the browser compute styles for every picture.
 */
export const carets: Extension = [
  drawSelection(),
  EditorView.theme({ ".cm-cursorLayer": { animation: "none !important" } }),
  ViewPlugin.define((view) => {
    let timer: ReturnType<typeof setInterval> | undefined;
    const show = (isShown: boolean) => {
      const layer = view.scrollDOM.querySelector<HTMLElement>(".cm-cursorLayer");
      if (layer) layer.style.visibility = isShown ? "" : "hidden";
      return isShown;
    };
    return {
      update({ docChanged, selectionSet, focusChanged }) {
        if (!docChanged && !selectionSet && !focusChanged) return;
        clearInterval(timer);
        let isShown = show(true); // a caret that moves can be seen
        if (!view.hasFocus) return;
        timer = setInterval(() => {
          isShown = show(!isShown);
        }, BLINK_MS);
      },
      destroy: () => clearInterval(timer),
    };
  }),
];
