/** Before the words of a list item, as a pattern. The page to read knows fewer: see `page-marks.ts`. */
export const LIST_MARK = String.raw`(?:[-*+]|\d{1,9}[.)])`;
const ITEM_RE = new RegExp(String.raw`^\s*${LIST_MARK}\s+`);

/** So many columns further in than the text around, a line is code. */
export const CODE_INDENT = 4;

/**
 * The column in which the text begins that the next lines may belong to: the words of a list item, until a
 * line stands at the margin. `above` is what holds before the line.
 */
export function findTextColumn<Above extends number | null>(
  line: string,
  above: Above,
): number | Above {
  const mark = ITEM_RE.exec(line)?.[0];
  if (mark !== undefined) return countColumns(mark);
  return /^\S/.test(line) ? 0 : above;
}

export function isIndentedCode(line: string, textColumn: number): boolean {
  const indent = line.slice(0, line.length - line.trimStart().length);
  return countColumns(indent) >= textColumn + CODE_INDENT;
}

/** A tab leads to the next fourth column. */
export function countColumns(text: string): number {
  let columns = 0;
  for (const sign of text) columns += sign === "\t" ? CODE_INDENT - (columns % CODE_INDENT) : 1;
  return columns;
}
