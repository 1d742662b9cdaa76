import { type EditorView, ViewPlugin } from "@codemirror/view";
import type { CellPlace } from "./operations";
import { enterGrid, type TableGrid } from "./table-grid";

/** Where the person was writing when the grid was scrolled so far away that it isn't drawn any more. */
const leftCells = new WeakMap<EditorView, { id: symbol; place: CellPlace }>();

/** For a grid that goes while somebody writes in it. */
export function leaveOutOfSight({ view, id }: TableGrid, place: CellPlace): void {
  // It can't take the focus yet, as it is still drawing.
  queueMicrotask(() => {
    view.focus();
    leftCells.set(view, { id, place });
  });
}

/** The next key leads back to the cell and counts there, as the caret of a text comes into view again. */
export const returnToCell = ViewPlugin.define((view) => {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const forget = () => void leftCells.delete(view);
  view.contentDOM.addEventListener("blur", forget, options);
  view.contentDOM.addEventListener("mousedown", forget, options);
  view.contentDOM.addEventListener(
    "keydown",
    (event) => {
      const left = leftCells.get(view);
      if (!left || /^(Shift|Control|Alt|Meta)$/.test(event.key)) return;
      forget();
      enterGrid(view, left.id, left.place);
      const { activeElement } = view.root;
      if (activeElement === view.contentDOM) return; // the table is gone
      event.stopImmediatePropagation();
      const isDone = activeElement?.dispatchEvent(new KeyboardEvent(event.type, event)) === false;
      if (isDone) event.preventDefault();
    },
    options,
  );
  return { destroy: () => listening.abort() };
});
