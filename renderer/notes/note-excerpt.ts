import { parseFrontmatter } from "../../shared/front-matter";
import { stripInlineMarkdown } from "../markdown/inline-markdown";

/** Of quotes, callouts, lists and tasks, which may lie in each other. */
const BLOCK_MARKS_RE =
  /^(?:>\s*(?:\[!\w+\][-+]?\s*)?|(?:[-*+]|\d+[.)])\s+(?:\[[ xX]\](?:\s+|$))?)+/;

/** What a note's first paragraph says, on one line. Headings, tags and pictures above it are passed over. */
export function deriveNoteExcerpt(text: string | null, maxLength = 200): string {
  if (text === null) return "";
  const lines = text
    .slice(parseFrontmatter(text).end)
    .split("\n")
    .map((line) => line.trim().replace(BLOCK_MARKS_RE, ""));
  const start = lines.findIndex(
    (line) => !line.startsWith("#") && stripInlineMarkdown(line) !== "",
  );
  if (start < 0) return "";
  const end = lines.indexOf("", start);
  const paragraph = stripInlineMarkdown(lines.slice(start, end < 0 ? lines.length : end).join(" "));
  if (paragraph.length <= maxLength) return paragraph;
  return `${paragraph.slice(0, maxLength).trimEnd()}…`;
}
