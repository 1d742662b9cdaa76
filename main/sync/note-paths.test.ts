/*
 * Pins which paths a sync service may name as notes, and how a conflict copy's name is built, read
 * back and made permanent. The two meet in one rule: a conflict copy is no note path, so the path
 * table gets its copy from the real name builder. A fixed time keeps the expected names constant.
 */
import { expect, test } from "vitest";
import {
  buildConflictName,
  isCopyOf,
  parseConflictName,
  renameConflictAsPermanent,
} from "./conflict-names";
import { isNotePath } from "./note-paths";

const TIME = new Date("2026-05-01T09:30:00.000Z");

test.each([
  ["a note", "Topics/Grace/Ruth.md", true],
  ["one with a colon", "John 3:16.md", true],
  ["one with another ending", "Ruth.MARKDOWN", true],
  ["one in a hidden folder", ".drafts/Ruth.md", true],
  ["no way out of the study", "../Ruth.md", false],
  ["no roundabout way", "Topics/./Ruth.md", false],
  ["no absolute path", "/Ruth.md", false],
  ["no drive", "C:/Ruth.md", false],
  ["no backslash", "Topics\\Ruth.md", false],
  ["no double slash", "Topics//Ruth.md", false],
  ["no other file", "Ruth.excalidraw", false],
  ["nothing of the study's own", ".quillmarsh/Ruth.md", false],
  ["nothing of it in other letters", "Topics/.QuillMarsh/Ruth.md", false],
  ["no conflict copy", `Topics/${buildConflictName("Ruth.md", "desk", TIME)}`, false],
  ["no number", 7, false],
])("takes from a service %s", (_case, path, isTaken) => {
  // The platform is given because "John 3:16.md" passes here, while its colon fails on "win32".
  expect(isNotePath(path, "linux")).toBe(isTaken);
});

test("takes no path on Windows that leads to something else there", () => {
  for (const path of ["Ruth.md:x.md", "Topics./Ruth.md", "Topics /Ruth.md", "Aux/Ruth.md"]) {
    expect([path, isNotePath(path, "win32")]).toEqual([path, false]);
  }
});

// Brackets in a device turn into "_", and 25 letters are cut to 24. "Ruth.MD" loses its ending,
// but "Ruth.markdown" keeps it and gains ".md".
test.each([
  ["a note", "Romans 8.md", "desk", "Romans 8", "desk"],
  ["a device with signs of its own", "Romans 8.md", "desk (home)", "Romans 8", "desk _home_"],
  ["a long device", "Ruth.MD", `${"a".repeat(24)}b`, "Ruth", "a".repeat(24)],
  ["a note that ends otherwise", "Ruth.markdown", "desk", "Ruth.markdown", "desk"],
  ["a copy of a copy's kind", "A (copy from desk).md", "x", "A (copy from desk)", "x"],
])("names the copy of %s, and reads the name back", (_case, note, device, base, fromDevice) => {
  const name = buildConflictName(note, device, TIME);
  // Hyphens replace the time's colons, which Windows takes in no file name.
  const createdAt = "2026-05-01T09-30-00.000Z";
  expect(name).toBe(`${base} (conflict ${createdAt} from ${fromDevice}).md`);
  expect(parseConflictName(name)).toEqual({ original: `${base}.md`, createdAt, fromDevice });
  expect(renameConflictAsPermanent(name)).toBe(`${base} (copy from ${fromDevice}).md`);
  expect(isCopyOf(name, note)).toBe(true);
  expect(isCopyOf(name, "Other.md")).toBe(false);
});

test("cuts the copy's name to what a disk takes", () => {
  // Thirteen repeats of 18 bytes make 234, and the 49 of the conflict part and ending would bring
  // that to 283. Counted in characters it is 179, which would hide the excess.
  const note = `${"מגילת רות ".repeat(13)}.md`;
  const name = buildConflictName(note, "desk", TIME);
  expect(Buffer.byteLength(name)).toBeLessThanOrEqual(255);
  expect(isCopyOf(name, note)).toBe(true);
});

test.each(["Ruth.md", "Ruth (copy from desk).md", "Ruth (conflict 2026-05-01T09 from desk).MD"])(
  "%s is no conflict copy",
  (name) => {
    expect(parseConflictName(name)).toBeNull();
    // Any other name comes back unchanged, not as null.
    expect(renameConflictAsPermanent(name)).toBe(name);
  },
);
