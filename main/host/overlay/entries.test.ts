/*
 * Checks the pure functions behind the file list: order and filter, completed names, search by
 * typing, ranges and sizes. The entries come from two small builders, and results are compared by
 * name.
 */
import { expect, test } from "vitest";
import type { FolderEntry } from "../file-dialogs/records";
import {
  arrangeEntries,
  completeName,
  extendTo,
  findTyped,
  formatSize,
  selectOnly,
} from "./entries";

const file = (name: string, size = 0): FolderEntry => ({
  name,
  isFolder: false,
  size,
  modifiedAt: 0,
});
const folder = (name: string): FolderEntry => ({ ...file(name), isFolder: true });
const slides = { name: "Slides", extensions: ["pptx", "ppt"] };

test("folders come first, and numbers count as numbers", () => {
  const entries = [file("Acts 10.PPTX"), file("Acts 2.pptx", 9), file("a.md"), folder("Topics")];
  // Borrows its parameters from `arrangeEntries`, so the calls below stay type-checked against it.
  const names = (...args: Parameters<typeof arrangeEntries>) =>
    arrangeEntries(...args).map(({ name }) => name);
  const byName = { column: "name", isDescending: false } as const;
  // The filter drops "a.md" and lets "PPTX" pass in capitals.
  expect(names(entries, slides, byName)).toEqual(["Topics", "Acts 2.pptx", "Acts 10.PPTX"]);
  // Size 9 comes first; the two files of size 0 tie and fall back to ascending names, although the
  // sorting is descending.
  expect(names(entries, undefined, { column: "size", isDescending: true })).toEqual([
    "Topics",
    "Acts 2.pptx",
    "a.md",
    "Acts 10.PPTX",
  ]);
});

test.each([
  ["Slides", "Slides.pptx"],
  ["Slides.PPT", "Slides.PPT"],
  ["Slides.pdf", "Slides.pdf"],
  ["Acts 2.1", "Acts 2.1.pptx"],
  ["On St. Paul", "On St. Paul.pptx"],
  ["/home/ann.b/Slides", "/home/ann.b/Slides.pptx"],
])("%s is saved as %s", (typed, name) => {
  expect(completeName(typed, slides)).toBe(name);
  // The "*" filter has no extension to add, so every name stays as typed.
  expect(completeName(typed, { name: "All files", extensions: ["*"] })).toBe(typed);
});

/**
 * Already in list order, since the indexes in the next two tests count on it: "Élie" is 2, "Ezra"
 * is 4.
 */
const names = ["Acts", "Amos", "Élie", "Exodus", "Ezra"].map((name) => file(name));
// "ee" is one letter repeated, so the search starts after index 3 and finds "Ezra". From 4 nothing
// is left, and it begins again at the top with "Élie".
test.each([
  ["a name", "ex", 0, "Exodus"],
  ["a name without its accent", "el", 0, "Élie"],
  ["the same letter again", "ee", 3, "Ezra"],
  ["the first after the last", "e", 4, "Élie"],
  ["nothing like it", "x", 1, undefined],
])("typing finds %s", (_what, typed, current, found) => {
  expect(names[findTyped(names, typed, current)]?.name).toBe(found);
});

test("Shift goes on from where the range began", () => {
  const down = extendTo(selectOnly("Élie"), names, 4);
  expect(Array.from(down.names)).toEqual(["Élie", "Exodus", "Ezra"]);
  // The anchor stays at index 2 while the end moves from 4 to 1, so the range turns round and
  // drops "Exodus" and "Ezra".
  expect(Array.from(extendTo(down, names, 1).names)).toEqual(["Amos", "Élie"]);
});

// 1500 is divided by 1000 once and keeps a decimal because 1.5 is below 10.
test.each([
  [999, "999 B"],
  [1500, "1.5 kB"],
  [2_000_000_000, "2.0 GB"],
])("%i bytes are %s", (bytes, text) => {
  expect(formatSize(bytes)).toBe(text);
});
