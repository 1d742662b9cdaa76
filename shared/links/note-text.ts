import type { Heading } from "./records";

/** One wiki link as written, `[[target#heading|alias]]`, its parts trimmed. */
export interface WikiLink {
  target: string;
  heading: string | null;
  alias: string | null;
}

// The alias may hold a "#": `[[a|b#c]]` links to "a" and names no heading. In a table's row "\|" stands
// for the bar, which would end the cell.
export const WIKILINK_RE = /\[\[([^[\]|#\n]+?)(?:#([^[\]|\n]+?))?(?:\\?\|([^[\]\n]+))?\]\]/g;
// A blank, a "(" or nothing stands before a tag. It begins with one of A to Z: "#Größe".
const TAG_RE = /(?<![^\s(])#([A-Za-z][\p{L}\p{M}\w/-]{0,60})/gu;
const HEADING_START_RE = /^(#{1,6})\s+(?=\S)/;
const INLINE_CODE_RE = /`[^`\n]+`/g;

/** The links of a note in order of appearance, those inside code included. */
export function parseWikilinks(text: string): WikiLink[] {
  return Array.from(text.matchAll(WIKILINK_RE), ([, target = "", heading, alias]) => ({
    target: target.trim(),
    heading: heading?.trim() ?? null,
    alias: alias?.trim() ?? null,
  }));
}

/** The tags of a note, each once, in order of appearance. A "#" inside code begins none. */
export function parseTags(text: string): string[] {
  const tags = Array.from(stripCodeBlocks(text).matchAll(TAG_RE), ([, tag = ""]) => tag);
  return Array.from(new Set(tags));
}

/** The headings of a note, those inside fenced code left out. */
export function parseHeadings(text: string): Heading[] {
  const headings: Heading[] = [];
  const content = blankFencedCode(text);
  // Cutting out every line would take twice as long.
  for (let line = 0, from = 0, to = 0; to >= 0; line++, from = to + 1) {
    to = content.indexOf("\n", from);
    if (content[from] !== "#") continue;
    const heading = content.slice(from, to < 0 ? undefined : to);
    const [start, marks = ""] = HEADING_START_RE.exec(heading) ?? [];
    if (start)
      headings.push({ level: marks.length, text: heading.slice(start.length).trim(), line });
  }
  return headings;
}

/** The text without its fenced and inline code. Every line keeps its number. */
export function stripCodeBlocks(text: string): string {
  return blankFencedCode(text).replace(INLINE_CODE_RE, "");
}

/** Makes empty lines of fences and of what stands between them. */
function blankFencedCode(text: string): string {
  if (!text.includes("```") && !text.includes("~~~")) return text; // most notes, and much faster
  let openFence = "";
  const lines = text.split("\n").map((line) => {
    const fence = /^(```|~~~)/.exec(line)?.[0];
    if (!fence) return openFence === "" ? line : "";
    if (openFence === "") openFence = fence;
    else if (openFence === fence) openFence = "";
    return "";
  });
  return lines.join("\n");
}
