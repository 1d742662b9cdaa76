import { findFrontmatter, parseInlineValue } from "../../shared/front-matter";

/** Gives a topic its new name; `null` keeps it as it is written. */
export type TopicMapping = (topic: string) => string | null;

const INLINE_LIST_RE = /^(\s*topics\s*:\s*)\[(.*)\](.*)$/s;
// A list that goes on in the next line is no single value, nor is a comment.
const SINGLE_VALUE_RE = /^(\s*topics\s*:\s*)(?![\s[]|#\s)(.*[^\s:])(\s*)$/s;
const LIST_KEY_RE = /^\s*topics\s*:\s*$/;
const LIST_ITEM_RE = /^(\s*-\s*)(.*\S)(\s*)$/s;
/** What may stand between a list's key and its items. */
const BLANK_OR_ITEM_RE = /^\s*(-\s.*)?$/s;

/**
 * Renames the values under `topics` in a note's front matter, and hands back the note's new text;
 * `null` when none of them was mapped. It goes line by line, so that blanks, quotes, line ends and
 * all other keys stay as the person wrote them.
 */
export function mapTopicsFrontmatter(text: string, mapping: TopicMapping): string | null {
  if (!text.startsWith("---")) return null;
  const lines = text.split("\n");
  const block = findFrontmatter(lines);
  if (!block) return null;

  let hasChanged = false;
  let isInTopicsList = false;
  for (let i = 1; i <= block.lines.length; i++) {
    const written = lines[i] ?? "";
    const lineEnd = written.endsWith("\r") ? "\r" : "";
    const line = written.slice(0, written.length - lineEnd.length);
    const mapped = mapLine(line, isInTopicsList, mapping);
    if (mapped) {
      lines[i] = mapped.map((line) => line + lineEnd).join("\n");
      hasChanged = true;
    }
    if (!BLANK_OR_ITEM_RE.test(line)) isInTopicsList = LIST_KEY_RE.test(line);
  }
  return hasChanged ? lines.join("\n") : null;
}

/** The lines to put in a line's place, `null` when it stays. */
function mapLine(line: string, isInTopicsList: boolean, mapping: TopicMapping): string[] | null {
  const list = INLINE_LIST_RE.exec(line);
  if (list) {
    const [, start = "", items = "", rest = ""] = list;
    return mapInlineList(start, items.split(","), rest, mapping);
  }
  const value = SINGLE_VALUE_RE.exec(line) ?? (isInTopicsList ? LIST_ITEM_RE.exec(line) : null);
  if (!value) return null;
  const [, start = "", topic = "", blanks = ""] = value;
  const mapped = mapValue(topic, mapping);
  return mapped === null ? null : [start + mapped + blanks];
}

function mapInlineList(
  start: string,
  items: string[],
  rest: string,
  mapping: TopicMapping,
): string[] | null {
  const mapped = items.map((item) => mapValue(item, mapping));
  if (mapped.every((item) => item === null)) return null;
  const newItems = items.map((item, i) => mapped[i] ?? item);
  if (!newItems.some((item) => item.includes(",")))
    return [`${start}[${newItems.join(",")}]${rest}`];

  // A comma parts the items of an inline list even within quotes.
  const indentation = `${/^\s*/.exec(start)}  `;
  return [
    start.trimEnd(),
    ...newItems.flatMap((item) => (item.trim() ? `${indentation}- ${item.trim()}` : [])),
    ...(rest.trim() ? [indentation + rest.trim()] : []),
  ];
}

/** A value with its topic mapped, in the same blanks and quotes; `null` when it stays. */
function mapValue(value: string, mapping: TopicMapping): string | null {
  const written = value.trim();
  if (written === "") return null;
  const [, quote = "", quoted = written] = /^(["'])(.*)\1$/s.exec(written) ?? [];
  const topic = mapping(quoted);
  if (topic === null) return null;
  const start = value.indexOf(written);
  return value.slice(0, start) + writeTopic(topic, quote) + value.slice(start + written.length);
}

/** Uses quotes where they stood before, and where the bare name would not be read as this text. */
function writeTopic(topic: string, quote: string): string {
  if (quote === "'" && !topic.includes("'")) return `'${topic}'`;
  return quote || parseInlineValue(topic) !== topic ? JSON.stringify(topic) : topic;
}
