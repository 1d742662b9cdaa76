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

/** For a pattern that looks for the text itself. */
export function escapeRegex(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}
