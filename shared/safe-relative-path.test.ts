/*
 * Checks which values pass as relative paths, in tidied form, and which give null.
 */
import { expect, test } from "vitest";
import { safeRelativePath } from "./safe-relative-path";

// A ".." segment is refused wherever it stands, not resolved: "a/../b.md" gives null though it
// would end inside the folder. "..a" and "..." are ordinary names.
test.each([
  ["a path as it should be", "Library/Grace/Romans.md", "Library/Grace/Romans.md"],
  ["both separators, doubled ones and single dots", "./a\\\\b//./c.md", "a/b/c.md"],
  ["names that only look like a way up", "..a/b../...", "..a/b../..."],
  ["a way up anywhere", "a/../b.md", null],
  ["a way up with backslashes", "a\\..\\..\\b.md", null],
  ["an absolute path", "/etc/passwd", null],
  ["a path on another machine", "\\\\server\\share", null],
  ["a drive", "C:notes.md", null],
  ["the folder itself", "./.", null],
  ["nothing", "", null],
  ["no text", 7, null],
])("judges %s", (_name, value, path) => {
  expect(safeRelativePath(value)).toBe(path);
});
