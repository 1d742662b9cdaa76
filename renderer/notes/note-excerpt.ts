import { parseFrontmatter } from "../../shared/front-matter";
import { stripInlineMarkdown } from "../markdown/inline-markdown";
import { readLineStart } from "../markdown/line-start";

/** What a note's first paragraph says, on one line. Headings, tags and pictures above it are passed over. */
export function deriveNoteExcerpt(text: string | null, maxLength = 200): string {
  if (text === null) return "";
  const lines = text
    .slice(parseFrontmatter(text).end)
    .split("\n")
    .map((line) => {
      const { length, heading } = readLineStart(line.trim());
      return line.trim().slice(length - heading.length);
    });
  const start = lines.findIndex(
    (line) => !line.startsWith("#") && stripInlineMarkdown(line) !== "",
  );
  if (start < 0) return "";
  const end = lines.indexOf("", start);
  const paragraph = stripInlineMarkdown(lines.slice(start, end < 0 ? lines.length : end).join(" "));
  if (paragraph.length <= maxLength) return paragraph;
  return `${paragraph.slice(0, maxLength).trimEnd()}…`;
}
