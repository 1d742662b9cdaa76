import { EditorView } from "@codemirror/view";
import { clamp } from "./text-operations";

/** The line at the upper edge, counted from 0, with the fraction of it that is scrolled out. */
export function readTopLine(view: EditorView): number {
  if (view.scrollDOM.scrollTop === 0) return 0;
  const { top, height, first, lines } = findBlock(view, view.lineBlockAtHeight(edgeOf(view)).from);
  // Above the first line, and below the last, is nothing but room.
  const share = height > 0 ? clamp((edgeOf(view) - top) / height, 0, 0.999) : 0;
  return first + share * lines;
}

/** Brings a line to the upper edge, as far out as it was. */
export function showTopLine(view: EditorView, line: number): void {
  if (line === 0) return;
  const { doc } = view.state;
  const { from } = doc.line(clamp(Math.floor(line) + 1, 1, doc.lines));
  view.dispatch({ effects: EditorView.scrollIntoView(from, { y: "start" }) });
  view.lineBlockAtHeight(0); // has the editor scroll at once: what is in view then has its true height
  const { top, height, first, lines } = findBlock(view, from);
  const share = clamp((line - first) / lines, 0, 1);
  view.scrollDOM.scrollTop += top + share * height - edgeOf(view);
}

/** What is drawn in one piece: a line, or a table of several. */
function findBlock(view: EditorView, position: number) {
  const { doc } = view.state;
  const { from, to, top, height } = view.lineBlockAt(position);
  const first = doc.lineAt(from).number - 1;
  return { top, height, first, lines: doc.lineAt(to).number - first };
}

/** The scroller's upper edge, as the editor counts heights. */
function edgeOf(view: EditorView): number {
  return view.scrollDOM.getBoundingClientRect().top - view.documentTop;
}
