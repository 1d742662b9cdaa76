import type { Extension } from "@codemirror/state";
import { type EditorView, ViewPlugin } from "@codemirror/view";
import { flushSync } from "react-dom";
import type { Holder } from "./holder";

/**
 * Keeps track of where something in the text stands in the window, for what is drawn beside it. `read`
 * runs when the editor measures its layout: after each update and each scroll.
 */
export function followOnScreen<Place>(
  read: (view: EditorView) => Place | null,
  report: Holder<(place: Place | null) => void>,
): Extension {
  return ViewPlugin.define((view) => {
    let wasNowhere = true;
    const request = {
      read,
      write(place: Place | null) {
        if (place === null && wasNowhere) return;
        wasNowhere = place === null;
        flushSync(() => report.current(place)); // or it would trail a picture behind the text
      },
    };
    const measure = () => view.requestMeasure(request);
    const listening = new AbortController();
    // None of these is an update to the editor.
    for (const type of ["scroll", "resize", "pointerup"]) {
      window.addEventListener(type, measure, { capture: true, signal: listening.signal });
    }
    return { update: measure, destroy: () => listening.abort() };
  });
}

/** Whether a height in the window lies in what the editor shows of its text. */
export function isInSight(view: EditorView, y: number): boolean {
  const { top, bottom } = view.scrollDOM.getBoundingClientRect();
  return top <= y && y <= bottom;
}
