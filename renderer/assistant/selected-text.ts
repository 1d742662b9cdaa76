/**
 * What is selected in a chat, in Markdown as far as lists go: their items have hidden marks. Of a single item
 * only the words count.
 */
export function readSelected(selection: Selection): string {
  const text = selection.toString().replace(/^\n+/, "").trimEnd();
  const range = selection.getRangeAt(0);
  const marks = range.cloneContents().querySelectorAll(".ai-mark");
  const firstMark = marks[0]?.textContent;
  if (!firstMark) return text;
  const hasFirst = text.startsWith(firstMark);
  if (hasFirst && marks.length === 1) return text.slice(firstMark.length);
  // A selection that begins with an item's first letter begins behind its mark.
  const ownMark = range.startContainer.parentElement?.closest("li")?.querySelector(".ai-mark");
  const list = hasFirst ? text : (ownMark?.textContent ?? "") + text;
  const [indent = ""] = /^ */.exec(list) ?? [];
  return list.slice(indent.length).replaceAll(`\n${indent}`, "\n");
}
