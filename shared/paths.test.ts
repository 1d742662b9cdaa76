/*
 * Feeds literal paths and names of both systems to the path helpers as plain texts and compares
 * the results exactly. Each table row holds the inputs first and the expected result after them.
 * No case shares state with another, so their order is free.
 */
import { expect, test } from "vitest";
import {
  basename,
  dirname,
  extensionOf,
  joinPath,
  relativePath,
  stripDisplayExt,
  stripMarkdownExt,
  toFileName,
} from "./paths";

// A root keeps its separator: the folder part of "C:\Note.md" is "C:\", which trims to "C:", a
// bare drive, so one separator is put back.
test.each([
  ["/Study/Topics/", "Topics", "/Study"],
  ["C:\\Study\\Note.md", "Note.md", "C:\\Study"],
  ["C:\\Note.md", "Note.md", "C:\\"],
  ["/Note.md", "Note.md", "/"],
  ["Note.md", "Note.md", ""],
  ["/", "/", "/"],
])("takes %j apart", (path, name, folder) => {
  expect([basename(path), dirname(path)]).toEqual([name, folder]);
});

// "/Study notes" is outside "/Study" because the prefix compared is "/Study/".
test.each([
  ["/Study", "/Study/Topics/Grace/a.md", "Topics/Grace/a.md"],
  ["/Study/", "/Study", ""],
  ["C:\\Study", "C:\\Study\\Topics\\a.md", "Topics/a.md"],
  ["/", "/a.md", "a.md"],
  ["/Study", "/Study notes/a.md", null],
  ["/Study/Topics", "/Study", null],
])("finds the way from %j to %j", (folder, path, way) => {
  expect(relativePath(folder, path)).toBe(way);
});

test.each([
  ["Note.md", ".md"],
  ["Acts 2.1", ".1"],
  [".hidden", ""],
  [".hidden.md", ".md"],
  ["Topics", ""],
])("knows the extension of %j", (name, extension) => {
  expect(extensionOf(name)).toBe(extension);
});

test.each([
  ["/Study/", "a.md", "/Study/a.md"],
  ["/Study", "Topics/a.md", "/Study/Topics/a.md"],
  ["C:\\Study", "Topics/a.md", "C:\\Study\\Topics\\a.md"],
  ["D:\\", "a.md", "D:\\a.md"],
  ["\\\\server\\Study", "a.md", "\\\\server\\Study\\a.md"],
])("puts one separator between the folder %j and %j", (folder, way, path) => {
  expect(joinPath(folder, way)).toBe(path);
});

test("names notes, and in mixed lists canvases, without their extension", () => {
  const names = ["Grace.MARKDOWN", "Map.excalidraw", "Acts 2.1"];
  expect(names.map(stripMarkdownExt)).toEqual(["Grace", "Map.excalidraw", "Acts 2.1"]);
  expect(names.map(stripDisplayExt)).toEqual(["Grace", "Map", "Acts 2.1"]);
});

// Only a colon between digits becomes a dot. In "Romans 8:28:" the second is dropped. "Law /
// Grace" loses its slash, and the two spaces left shrink to one.
test.each([
  ["a question", "Who is my neighbour?", "Who is my neighbour"],
  ["a verse and what it says", 'Romans 8:28: "for good"', "Romans 8.28 for good"],
  ["a date", "12/24/2026", "12-24-2026"],
  ["two sides", "Law / Grace", "Law Grace"],
  ["nothing but signs", "???", ""],
])("calls a file after %s", (_name, title, fileName) => {
  expect(toFileName(title)).toBe(fileName);
});
