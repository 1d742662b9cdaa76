import { EMPHASIS } from "./emphasis";

// No target, label or text goes on past another opening bracket, so that a line full of them takes
// no longer than any other.
const TARGET = String.raw`\[\[([^[\]|]+)`;
/** An address may hold pairs of parentheses: "wiki/Ruth_(book)". */
export const ADDRESS = String.raw`\((?!\))[^()]*(?:\([^()]*\)[^()]*)*\)`;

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
