/*
 * Checks that an edited text gets the line ends of its file, and that plain ones can be had back.
 */
import { expect, test } from "vitest";
import { withLineEndsOf, withPlainLineEnds } from "./line-ends";

test.each([
  ["one kind", "a\r\nb", "a\nnew\nb", "a\r\nnew\r\nb"],
  ["each line's own", "a\nb\r\nc\n", "a\nb\nnew\nc\n", "a\nb\r\nnew\r\nc\n"],
  ["a blank line between two kinds", "a\rb\n\nc", "a\n\nc", "a\r\rc"],
  ["none in a file of one line", "a", "a\nb", "a\nb"],
])("a text keeps the line ends of its file: %s", (_name, file, text, expected) => {
  expect(withLineEndsOf(file, text)).toBe(expected);
  expect(withPlainLineEnds(expected)).toBe(text);
  // A file that nobody edited must come back unchanged, even with mixed ends.
  expect(withLineEndsOf(file, withPlainLineEnds(file))).toBe(file);
});
