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

/** The same for programs that know bold words and lists: in the element around it, without hidden marks. */
export function readSelectedHtml(selection: Selection): string {
  const range = selection.getRangeAt(0);
  const { commonAncestorContainer: node } = range;
  const around = node instanceof Element ? node : node.parentElement;
  const copy = around?.cloneNode() as HTMLElement;
  copy.style.whiteSpace = "pre-wrap"; // a question has lines
  copy.append(range.cloneContents());
  // From the inside out, so that an item goes of which only the mark is selected.
  for (const element of Array.from(copy.querySelectorAll("*")).reverse()) {
    if (element.matches(".ai-mark, button") || element.textContent === "") element.remove();
  }
  return copy.outerHTML;
}
