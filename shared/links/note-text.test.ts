/*
 * Pins down how links, tags and headings are read out of a note's raw text. Links are taken from
 * the text as it stands, code included, while tags and headings are read after code has been
 * blanked, so the same fence hides a "#c" but not a "[[b]]". The last test sets a limit on time
 * rather than on results.
 */
import { expect, test } from "vitest";
import { parseHeadings, parseTags, parseWikilinks, stripCodeBlocks } from "./note-text";

// A backslash goes only when a bar follows it, so `[[a\b]]` keeps its own. A target of one blank
// still matches and is trimmed to "", which callers have to expect.
test.each([
  ["all three parts", "[[Note#Section|Shown]]", [["Note", "Section", "Shown"]]],
  ["a hash sign in an alias", "[[a|b#c]]", [["a", null, "b#c"]]],
  ["a hash sign in a heading", "[[a#b#c]]", [["a", "b#c", null]]],
  [
    "a bar in a table's row",
    "| [[a\\|b]] | [[a#b\\|c]] | [[a\\b]] |",
    [
      ["a", null, "b"],
      ["a", "b", "c"],
      ["a\\b", null, null],
    ],
  ],
  [
    "parts without their blanks",
    "[[ a b # c | d ]] [[ ]]",
    [
      ["a b", "c", "d"],
      ["", null, null],
    ],
  ],
  [
    "the innermost brackets",
    "[[[a]] [[b]]]",
    [
      ["a", null, null],
      ["b", null, null],
    ],
  ],
  [
    "links inside code",
    "`[[a]]`\n```\n[[b]]",
    [
      ["a", null, null],
      ["b", null, null],
    ],
  ],
  ["no broken link", "[[a]b]] [[a#]] [[a|]] [[a\nb]] [[]]", []],
])("reads %s", (_name, text, expected) => {
  const links = parseWikilinks(text);
  expect(links.map(({ target, heading, alias }) => [target, heading, alias])).toEqual(expected);
});

// The 61 are one letter and up to 60 signs after it. The "#y" behind the 70 letters begins no tag,
// as a letter stands before it.
test.each([
  ["at the start, after a blank or a parenthesis", "#a x\u00a0#b (#c\n#d", ["a", "b", "c", "d"]],
  ["with slashes, hyphens and underscores", "#a/b-c_d1.", ["a/b-c_d1"]],
  [
    "with letters of any script",
    "#Größe, #Pri\u00e8re #Prie\u0300re",
    ["Größe", "Pri\u00e8re", "Prie\u0300re"],
  ],
  ["once, but each letter case apart", "#Grace #grace #Grace", ["Grace", "grace"]],
  ["up to 61 characters", `#${"x".repeat(70)}#y`, ["x".repeat(61)]],
  ["no other hash sign", "a#b #1 #é # c ##d", []],
  ["none in code", "`#a` #b\n```\n#c\n```\n#d", ["b", "d"]],
])("finds tags: %s", (_name, text, tags) => {
  expect(parseTags(text)).toEqual(tags);
});

test.each([
  ["its level, text and line", "x\n##   Title  \r\n", [[2, "Title", 1]]],
  ["hash signs at its end", "## Title ##", [[2, "Title ##", 0]]],
  ["a line of the front matter", "---\n# a comment\n---", [[1, "a comment", 1]]],
  ["none in a fence", "```\n# a\n~~~\n# b\n```\n# c\n~~~\n# d", [[1, "c", 5]]],
  ["no other line", "####### a\n #b\n#c\n#   \n# \nTitle\n===", []],
])("finds headings: %s", (_name, text, headings) => {
  expect(parseHeadings(text).map(({ level, text, line }) => [level, text, line])).toEqual(headings);
});

test("takes out code and keeps the lines", () => {
  expect(stripCodeBlocks("a `b` c\n```js\nd\n~~~\n```\n`e\nf`")).toBe("a  c\n\n\n\n\n`e\nf`");
});

test("copes with long lines and open fences", () => {
  const long = 1_000_000;
  // Each piece comes twice, repeated to about a million characters and once before a million "x",
  // which makes 18 texts. A pattern that tries again from every sign would run past the ten
  // seconds.
  const texts = ["[[", "[[a", "[[a#b|", "`", "#", "# ", "\t", "```\n", "~~~ `\n"].flatMap(
    (piece) => [piece.repeat(long / piece.length), piece + "x".repeat(long)],
  );
  for (const text of texts) {
    parseWikilinks(text);
    parseHeadings(text);
    parseTags(text);
  }
}, 10_000);
