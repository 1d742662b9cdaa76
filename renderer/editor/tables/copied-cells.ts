import { withPlainLineEnds } from "../../../shared/line-ends";

/** A cell with what ends it. One that holds tabs or line breaks stands between quotes. */
const CELL_RE = /("(?:[^"]|"")*"(?=[\t\n]|$)|[^\t\n]*)(\t|\n|$)/g;

/**
 * Reads cells that were copied from a spreadsheet, row by row; `null` for any other text. A single column has no
 * tabs: only the table that comes with it as HTML tells it from lines.
 */
export function readCopiedCells(text: string, html: string): string[][] | null {
  const rows: string[][] = [[]];
  const cells = withPlainLineEnds(text).replace(/\n$/, "").matchAll(CELL_RE);
  for (const [, cell = "", end] of cells) {
    const isWrapped = /^".*(?:[\t\n]|"").*"$/s.test(cell);
    rows.at(-1)?.push(isWrapped ? cell.slice(1, -1).replaceAll('""', '"') : cell);
    if (end === "\n") rows.push([]);
    if (end === "") break;
  }
  const [first = []] = rows;
  const isTable = /\S\t/.test(text) || html.match(/<tr[\s>]/gi)?.length === rows.length;
  const isEven = rows.every(({ length }) => length === first.length);
  return isTable && isEven && rows.length * first.length > 1 ? rows : null;
}
