import { parseFrontmatter } from "../../shared/front-matter";

/** Of quotes and lists, which may lie in each other. */
const BLOCK_MARKS_RE = /^(?:>\s*|(?:[-*+]|\d+[.)])\s+)+/;

/** A note's first paragraph on one line, without headings and tags above it. */
export function deriveNoteExcerpt(text: string | null, maxLength = 200): string {
  if (text === null) return "";
  const lines = text
    .slice(parseFrontmatter(text).end)
    .split("\n")
    .map((line) => line.trim().replace(BLOCK_MARKS_RE, ""));
  const start = lines.findIndex((line) => line !== "" && !line.startsWith("#"));
  if (start < 0) return "";
  const end = lines.indexOf("", start);
  const paragraph = showLinkTexts(lines.slice(start, end < 0 ? lines.length : end).join(" "));
  if (paragraph.length <= maxLength) return paragraph;
  return `${paragraph.slice(0, maxLength).trimEnd()}…`;
}

/** Each wiki link as the reader sees it: its alias, or else its target. */
function showLinkTexts(text: string): string {
  // A link that isn't closed is passed over whole: looking for one from each of its brackets would
  // take minutes on a long line of them.
  return text.replace(/\[\[([^\]]+)(\]\])?/g, (written, inner: string, end?: string) =>
    end ? inner.slice(inner.indexOf("|") + 1) : written,
  );
}
