import type { SelectionRange } from "@codemirror/state";
import { type EditorView, ViewPlugin, type ViewUpdate } from "@codemirror/view";
import { findCell } from "./found-cell";
import { selectInGrid, type TableGrid } from "./table-grid";
import { isPressed } from "./table-guard";

/** Where in the text the person was writing, while no cell that shows it has the focus. */
const leftCarets = new WeakMap<EditorView, number>();

/** For a grid that is scrolled so far away that it isn't drawn any more, while somebody writes in it. */
export function leaveOutOfSight({ view, caret }: TableGrid): void {
  // It can't take the focus yet, as it is still drawing.
  queueMicrotask(() => {
    view.focus();
    if (caret !== null) leftCarets.set(view, caret);
  });
}

/** Gives a new editor the caret of the last one. Where that was in a cell, the focus will lead there. */
export function takeOverCaret(view: EditorView, { head, empty }: SelectionRange): void {
  if (empty && findCell(view.state, head)) leftCarets.set(view, head);
}

/**
 * Leads back to the cell: with the next key, which counts there, as the caret of a text comes into view
 * again, or with the focus. That also leads to the words that were found in a cell.
 */
export const returnToCell = ViewPlugin.define((view) => {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const forget = () => void leftCarets.delete(view);
  view.contentDOM.addEventListener("blur", forget, options);
  view.contentDOM.addEventListener("mousedown", forget, options);
  view.contentDOM.addEventListener(
    "focus",
    ({ target }) => {
      if (target !== view.contentDOM || isPressed(view)) return;
      const { anchor, head, empty } = view.state.selection.main;
      const caret = leftCarets.get(view);
      forget();
      if (caret !== undefined) selectInGrid(view, caret);
      else if (!empty && findCell(view.state, anchor, head)) selectInGrid(view, anchor, head);
    },
    options,
  );
  view.contentDOM.addEventListener(
    "keydown",
    (event) => {
      const caret = leftCarets.get(view);
      if (caret === undefined || /^(Shift|Control|Alt|Meta)$/.test(event.key)) return;
      forget();
      selectInGrid(view, caret);
      const { activeElement } = view.root;
      if (activeElement === view.contentDOM) return; // the table is gone
      event.stopImmediatePropagation();
      const isDone = activeElement?.dispatchEvent(new KeyboardEvent(event.type, event)) === false;
      if (isDone) event.preventDefault();
    },
    options,
  );
  return {
    update({ docChanged, changes, selectionSet }: ViewUpdate) {
      const caret = leftCarets.get(view);
      if (caret === undefined) return;
      if (selectionSet) forget();
      else if (docChanged) leftCarets.set(view, changes.mapPos(caret));
    },
    destroy: () => listening.abort(),
  };
});
