/*
 * Checks the helpers that join, quote, highlight and escape text, mostly at the blank lines and
 * marks on its edges.
 */
import { expect, test } from "vitest";
import {
  appendWithSeparator,
  escapeRegex,
  toMarkdownBlockquote,
  toMarkdownHighlight,
} from "./markdown-text";

test.each([
  ["Title\n\n\n", "Title\n\nMore"],
  ["Title\r\n \u00a0", "Title\n\nMore"],
  [" \n", "More"],
])("adds a text to %j", (text, expected) => {
  expect(appendWithSeparator(text, "More")).toBe(expected);
});

test.each([
  ["a\r\n\r\nb", " John 3:16 ", "> a\n>\n> b\n— John 3:16"],
  ["a\n", "  ", "> a\n>"],
])("quotes %j by %j", (text, attribution, expected) => {
  expect(toMarkdownBlockquote(text, attribution)).toBe(expected);
});

// A single "=" belongs to the text, while two or more at an edge are old marks and go. "====" is
// nothing but marks, so no empty highlight is left.
test.each([
  ["==grace==", "==grace=="],
  ["=x=", "===x==="],
  ["grace\n  peace", "==grace peace=="],
  ["grace \r\n\n peace\n", "==grace peace=="],
  ["====", ""],
  [" \n ", ""],
])("highlights %j", (text, expected) => {
  expect(toMarkdownHighlight(text)).toBe(expected);
});

test("an escaped text matches itself alone", () => {
  // The "u" flag refuses a needless escape such as "\-", so the hyphen must stay bare.
  const text = "1.*+?$^{}()|[]\\-/";
  expect(new RegExp(`^${escapeRegex(text)}$`, "u").test(text)).toBe(true);
});
