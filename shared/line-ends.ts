import { applyEdits, listEdits } from "./join-texts";

/** The text as editors count it: every line ends with "\n". */
export function withPlainLineEnds(text: string): string {
  return text.includes("\r") ? text.replace(/\r\n?/g, "\n") : text;
}

/**
 * Gives a text with plain line ends those of the file that it was made from. In a file that mixes
 * them, each line that is still there keeps its own, and a new one ends like the line before it.
 */
export function withLineEndsOf(file: string, text: string): string {
  if (!file.includes("\r")) return text;
  const ends = file.match(/\r\n?|\n/g) ?? [];
  const [first = "\n"] = ends;
  if (ends.every((end) => end === first)) return text.replaceAll("\n", first);

  const lines = text.split("\n");
  const edits = listEdits(file.split(/\r\n?|\n/), lines).map(({ from, to, items }) => ({
    from,
    to,
    items: items.map((_, i) => (from + i < to && ends[from + i]) || ""),
  }));
  const newEnds = applyEdits(ends, edits);
  let end = first;
  return lines
    .map((line, i) => {
      const before = end;
      end = newEnds[i] || end;
      // With nothing between them, "\r" and "\n" would be one line end.
      if (line === "" && before === "\r" && end === "\n") end = before;
      return i < lines.length - 1 ? line + end : line;
    })
    .join("");
}
