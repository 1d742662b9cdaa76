import { type EditorView, ViewPlugin } from "@codemirror/view";
import { findGrid } from "./grids";
import { findFocusedGrid } from "./table-grid";

/**
 * Keeps the editor's own caret below the table in whose cells one writes. What goes to the caret,
 * such as a quote or the next letter after Escape, then comes there, and undo finds the table drawn.
 */
export const waitingCaret = ViewPlugin.define((view) => {
  const follow = () => moveBeside(view);
  view.contentDOM.addEventListener("focusin", follow);
  return { destroy: () => view.contentDOM.removeEventListener("focusin", follow) };
});

function moveBeside(view: EditorView): void {
  const focused = findFocusedGrid(view);
  const grid = focused && findGrid(view.state, focused.id);
  if (!grid) return;
  const { head, empty } = view.state.selection.main;
  const isBeside = head >= grid.from - 1 && head <= grid.to + 1;
  if (empty && isBeside) return; // also while the editor is drawing, when it takes no news
  view.dispatch({ selection: { anchor: Math.min(grid.to + 1, view.state.doc.length) } });
}
