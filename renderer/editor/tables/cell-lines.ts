/** Where the caret stands in a cell, and whether no line of the cell is left in a direction. */
export function locateCaret(cell: HTMLElement, step: 1 | -1): { x: number; isAtEdge: boolean } {
  const text = measureLines(cell);
  const { focusNode, focusOffset } = getSelection() ?? {};
  const place = document.createRange();
  if (focusNode) place.setStart(focusNode, focusOffset ?? 0);
  const caret = place.getClientRects()[0];
  const [first, last] = [text[0], text.at(-1)];
  if (!caret || !first || !last) return { x: cell.getBoundingClientRect().x, isAtEdge: true };
  const distance = step > 0 ? last.bottom - caret.bottom : caret.top - first.top;
  return { x: caret.x, isAtEdge: distance < caret.height / 2 };
}

/** Puts the caret into the line that one comes to first, as near as can be to where it came from. */
export function moveCaretTo(cell: HTMLElement, x: number, step: 1 | -1): void {
  const line = measureLines(cell).at(step > 0 ? 0 : -1);
  if (!line) return; // nothing is in it
  const place = document.caretPositionFromPoint(x, line.y + line.height / 2);
  if (place && cell.contains(place.offsetNode)) {
    getSelection()?.collapse(place.offsetNode, place.offset);
  }
}

function measureLines(cell: HTMLElement): DOMRect[] {
  const text = document.createRange();
  text.selectNodeContents(cell);
  return Array.from(text.getClientRects());
}
