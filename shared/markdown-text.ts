/** A note's text with another behind it, one blank line between them. */
export function appendWithSeparator(text: string, addition: string): string {
  const kept = text.trimEnd();
  return kept === "" ? addition : `${kept}\n\n${addition}`;
}

/** The text as a quotation, with a last line that tells where it is from. */
export function toMarkdownBlockquote(text: string, attribution = ""): string {
  const lines = text.replaceAll("\r\n", "\n").split("\n");
  const quote = lines.map((line) => (line === "" ? ">" : `> ${line}`));
  if (attribution.trim() !== "") quote.push(`— ${attribution.trim()}`);
  return quote.join("\n");
}

/** The text as a highlight, which can't run over several lines; empty when nothing is left of it. */
export function toMarkdownHighlight(text: string): string {
  const lines = text
    .replace(/^={2,}/, "")
    .replace(/(?<!=)={2,}$/, "")
    .split("\n")
    .map((line) => line.trim());
  const inner = lines.filter((line) => line !== "").join(" ");
  return inner === "" ? "" : `==${inner}==`;
}

const MAX_MARKS = 1000;
const CHARS_FOR_MARK = 12;

/**
 * Whether a line is made of marks, thousands of them close together. Grammars and browsers take the
 * square of their number, which would stop the window, so such a line is shown plain. In a long
 * paragraph they stand farther apart.
 */
export function isFullOfMarks(line: string): boolean {
  if (line.length <= MAX_MARKS) return false;
  const marks = line.match(/\[{1,2}|\*{1,3}|[_~<`\\]/g)?.length ?? 0;
  return marks > MAX_MARKS && marks * CHARS_FOR_MARK > line.length;
}

/**
 * Han, Kana and Hangul: no blank parts such a word from the next, or from its endings. So emphasis may begin
 * or end beside one of them, though a sign stands on the other side of its marks: `**注意：**神`.
 */
export const UNPARTED_RE =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u;

/** For a pattern that looks for the text itself. */
export function escapeRegex(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}
