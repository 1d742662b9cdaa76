/*
 * Checks which addresses may be opened outside the program: web and mail addresses pass whatever
 * the case of their scheme, while other schemes, bare hosts, paths and empty text fail.
 */
import { expect, test } from "vitest";
import { isSafeExternalUrl } from "./external-links";

test.each([
  ["https://example.org/a?b#c", true],
  ["http://example.org", true],
  ["HTTPS://EXAMPLE.ORG", true],
  ["mailto:someone@example.org", true],
  ["file:///etc/passwd", false],
  ["javascript:alert(1)", false],
  ["data:text/html,hello", false],
  ["quillmarsh://open?vault=a&file=b", false],
  ["example.org", false],
  ["/etc/passwd", false],
  ["", false],
])("%s may leave the program: %s", (url, isSafe) => {
  expect(isSafeExternalUrl(url)).toBe(isSafe);
});
