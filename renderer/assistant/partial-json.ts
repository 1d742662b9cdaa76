import { escapeRegex } from "../../shared/markdown-text";

/** The stretches of a JSON string: plain signs and whole escapes. */
const STRETCHES_RE = /[^"\\]+|\\u.{4}|\\[^u]/gsy;

/**
 * The value of one string field of a JSON object that may end anywhere; `null` before it begins, and
 * until its last quote has come if that is required.
 */
export function extractStringField(
  args: string,
  name: string,
  requireClosed: boolean,
): string | null {
  const start = new RegExp(`"${escapeRegex(name)}"\\s*:\\s*"`).exec(args);
  if (!start) return null;
  const rest = args.slice(start.index + start[0].length);
  const inside = (rest.match(STRETCHES_RE) ?? []).join("");
  if (requireClosed && rest.charAt(inside.length) !== '"') return null;
  return decodeJsonStringSlice(inside);
}

const ESCAPED: Partial<Record<string, string>> = { n: "\n", t: "\t", r: "\r", b: "\b", f: "\f" };

/** The text that the inside of a JSON string stands for, up to its last whole escape. */
export function decodeJsonStringSlice(slice: string): string {
  const decode = (stretch: string) => {
    if (!stretch.startsWith("\\")) return stretch;
    if (stretch.length > 2) return String.fromCharCode(Number.parseInt(stretch.slice(2), 16));
    return ESCAPED[stretch.charAt(1)] ?? stretch.charAt(1);
  };
  return (slice.match(STRETCHES_RE) ?? []).map(decode).join("");
}
