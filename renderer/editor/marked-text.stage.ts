import { EditorSelection, EditorState, type Extension } from "@codemirror/state";

/*
 * Text and selection in one notation, for tests: "‸" is a caret, and «selected text» has its head at
 * the end.
 */

export function readMarkedText(marked: string, extensions: Extension = []): EditorState {
  const ranges = [];
  let doc = "";
  let anchor = 0;
  for (const part of marked.split(/([‸«»])/)) {
    if (part === "‸") ranges.push(EditorSelection.cursor(doc.length));
    else if (part === "«") anchor = doc.length;
    else if (part === "»") ranges.push(EditorSelection.range(anchor, doc.length));
    else doc += part;
  }
  return EditorState.create({
    doc,
    selection: ranges.length > 0 ? EditorSelection.create(ranges) : undefined,
    extensions: [EditorState.allowMultipleSelections.of(true), extensions],
  });
}

export function writeMarkedText({ doc, selection }: EditorState): string {
  let marked = doc.toString();
  for (const { from, to, empty } of selection.ranges.toReversed()) {
    const inner = empty ? "‸" : `«${marked.slice(from, to)}»`;
    marked = marked.slice(0, from) + inner + marked.slice(to);
  }
  return marked;
}
