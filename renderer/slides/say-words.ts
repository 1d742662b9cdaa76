import { unescapeAll } from "markdown-it/lib/common/utils.mjs";
import { ADDRESS, stripInlineMarkdown } from "../markdown/inline-markdown";

/** Pictures and footnotes by their names: "![][image1]", "[^1]". */
const NAMED_RE = /!\[[^[\]]*\]\[[^[\]]*\]|\[\^[^[\]]+\]/g;
/** What a picture that was a link leaves behind, and a link that is still to be written: "[[]]". */
const EMPTY_LINK_RE = new RegExp(String.raw`\[\s*\](?:${ADDRESS}|\[[^[\]]*\])|\[\[\s*\]\]`, "g");
/** Code, and signs that a backslash takes for themselves. */
const LITERAL_RE = /`([^`]+)`|\\([!-/:-@[-`{-~])/g;
const LITERAL_PLACE_RE = /\uE000(\d+)\uE000/g;
/** "[the book][1]", whose address stands elsewhere in the note. */
const LINK_BY_NAME_RE = /\[([^[\]]+)\]\[[^[\]]*\]/g;
/** Several words between such brackets, as in "<John 3:16>", are the person's own. */
const HTML_RE = /<\/?[a-z][\w-]*(?:\s+(?:open|[\w:-]+=[^<>]*))?\s*\/?>/gi;

/** What a text says to a room: without marks, pictures and HTML but for line breaks. Code stays as it is written. */
export function sayWords(text: string): string {
  if (!/[`*_~=<[\\&]/.test(text)) return text.replace(/\s+/g, " ").trim(); // as most texts are
  const literals: string[] = [];
  const words = text
    .replace(LITERAL_RE, (_source, code, sign) => `\uE000${literals.push(code ?? sign) - 1}\uE000`)
    .replace(NAMED_RE, "")
    .replace(/<(https?:[^\s<>]+)>/g, "$1")
    .replace(/\s+/g, " ")
    .replace(/ ?<br\b[^<>]*> ?/gi, "\n")
    .replace(HTML_RE, "")
    .replace(LINK_BY_NAME_RE, "$1");
  return unescapeAll(stripInlineMarkdown(words))
    .replace(/~~([^~]+)~~/g, "$1")
    .replace(EMPTY_LINK_RE, "")
    .replace(/[ \u00A0]{2,}/g, " ") // around what has gone
    .replace(LITERAL_PLACE_RE, (place, index) => literals[index] ?? place)
    .trim();
}
