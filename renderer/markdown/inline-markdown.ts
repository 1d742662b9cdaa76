import { EMPHASIS } from "./emphasis";

// No target, label or text goes on past another opening bracket, so that a line full of them takes
// no longer than any other.
const TARGET = String.raw`\[\[([^[\]|]+)`;
/** An address may hold pairs of parentheses: "wiki/Ruth_(book)". */
const ADDRESS = String.raw`\((?:[^()]|\([^()]*\))+\)`;

/** In this order, as one uncovers what the next one finds. */
const REPLACEMENTS: [RegExp, string][] = [
  [/!\[\[[^[\]]*\]\]/g, ""], // an embed, which goes as an image does
  [new RegExp(String.raw`${TARGET}\|([^[\]]+)\]\]`, "g"), "$2"],
  [new RegExp(String.raw`${TARGET}\]\]`, "g"), "$1"],
  ...EMPHASIS.map(({ mark }): [RegExp, string] => [mark, "$1"]),
  [/`([^`]+)`/g, "$1"],
  [/==([^=]+)==/g, "$1"],
  [new RegExp(String.raw`!\[[^[\]]*\]${ADDRESS}`, "g"), ""],
  [new RegExp(String.raw`\[([^[\]]+)\]${ADDRESS}`, "g"), "$1"],
];

/** A text as one says it: links as their words, without marks of emphasis, without pictures. */
export function stripInlineMarkdown(text: string): string {
  return REPLACEMENTS.reduce((rest, [mark, words]) => rest.replace(mark, words), text).trim();
}

/** What a picture that was a link leaves behind, and a link that is still to be written: "[[]]". */
const EMPTY_LINK_RE = new RegExp(String.raw`\[\s*\](?:${ADDRESS}|\[[^[\]]*\])|\[\[\s*\]\]`, "g");
/** Code, and signs that a backslash takes for themselves. */
const LITERAL_RE = /`([^`]+)`|\\([!-/:-@[-`{-~])/g;
const LITERAL_PLACE_RE = /\uE000(\d+)\uE000/g;
/** "[the book][1]", whose address stands elsewhere in the note. */
const LINK_BY_NAME_RE = /\[([^[\]]+)\]\[[^[\]]*\]/g;
const FOOTNOTE_RE = /\[\^[^[\]]+\]/g;
/** Comments and elements. Several words between such brackets, as in "<John 3:16>", are the person's own. */
const HTML_RE =
  /<!--(?:[^<]|<(?!!--))*?-->|<\/?[a-z][\w-]*(?:\s+(?:open|[\w:-]+=[^<>]*))?\s*\/?>/gi;

/** What a text of a slide says: as above, and without HTML but for line breaks. Code stays as it is written. */
export function sayWords(text: string): string {
  if (!/[`*_~=<[\\]/.test(text)) return text.replace(/\s+/g, " ").trim(); // as most texts are
  const literals: string[] = [];
  const words = text
    .replace(FOOTNOTE_RE, "")
    .replace(LITERAL_RE, (_source, code, sign) => `\uE000${literals.push(code ?? sign) - 1}\uE000`)
    .replace(/<(https?:[^\s<>]+)>/g, "$1")
    .replace(/\s+/g, " ")
    .replace(/ ?<br\b[^<>]*> ?/gi, "\n")
    .replace(HTML_RE, "")
    .replace(LINK_BY_NAME_RE, "$1");
  return stripInlineMarkdown(words)
    .replace(/~~([^~]+)~~/g, "$1")
    .replace(EMPTY_LINK_RE, "")
    .replace(/ {2,}/g, " ") // around what has gone
    .replace(LITERAL_PLACE_RE, (place, index) => literals[index] ?? place)
    .trim();
}
