/*
 * Checks the rules for names in two groups. The first needs no disk: cleaning, refusing, fitting
 * and numbering, with the platform passed in so that Windows rules run anywhere. The second looks
 * names up in temporary folders, where letter case and the way an accent is stored decide which
 * entry is meant.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import {
  asListed,
  assertNoCaseCollision,
  assertPossibleName,
  cleanNewName,
  fitFolderName,
  numberedNames,
} from "./names";

// A proposal of nothing but dots, blanks or forbidden signs leaves an empty string and doesn't
// fail, so callers must deal with that themselves.
test.each([
  [" Psalm 23: a song? ", "Psalm 23 a song"],
  ["a/b\\c", "abc"],
  ["..hidden", "hidden"],
  [". . .", ""],
  ["<>|", ""],
])("makes of the proposed name %j the name %j", (proposed, name) => {
  expect(cleanNewName(proposed)).toBe(name);
});

test("says what a name can't hold on Windows", () => {
  // The name has two colons and two quotation marks, yet the message lists each sign once, in the
  // order of first appearance.
  const fails = expect(() => assertPossibleName('Grace: "why?" he asked: x.md', "win32"));
  fails.toThrow('No name on Windows can hold “:” or “"” or “?”. Leave that out.');
  const failsToo = expect(() => assertPossibleName("con.md", "win32"));
  failsToo.toThrow('"con" is a reserved name on Windows. Pick another.');
  for (const name of ["Sermon: Grace.md", "Con.md"]) assertPossibleName(name, "linux");
  assertPossibleName("Sermon — Grace.md", "win32");
});

test("leaves no dot at the end of a folder's name where Explorer couldn't open it", () => {
  expect(fitFolderName("Grace etc. .", "win32")).toBe("Grace etc");
  expect(fitFolderName("Acts 2.1", "win32")).toBe("Acts 2.1");
  expect(fitFolderName("Grace etc.", "linux")).toBe("Grace etc.");
});

test("numbers a name before its extension, up to 999", () => {
  const names = Array.from(numberedNames("Sermon", ".md"));
  expect(names.slice(0, 3)).toEqual(["Sermon.md", "Sermon 1.md", "Sermon 2.md"]);
  // The name without a number counts too, hence 1000 names for a last number of 999.
  expect([names.length, names.at(-1)]).toEqual([1000, "Sermon 999.md"]);
});

test("cuts a name that no file system takes, and leaves room for its number", () => {
  // Each of these letters takes two bytes, so the base has 600. Beside ".md" there is room for 252
  // bytes, or 126 letters, which ends on the third letter of the word; beside " 1.md" for 250, or
  // 125 letters, which ends on the second.
  const [first = "", second = ""] = numberedNames("רות".repeat(100), ".md");
  expect([first, second].map((name) => Buffer.byteLength(name))).toEqual([255, 255]);
  expect([first.slice(-4), second.slice(-6)]).toEqual(["ת.md", "ו 1.md"]);
});

test("finds an entry that has the name in another letter case", async () => {
  const folder = await makeTemporaryFolder();
  await mkdir(join(folder, "Prayer"));
  await writeFile(join(folder, ".Hidden"), "");
  await expect(assertNoCaseCollision(folder, "prayer")).rejects.toThrow(
    'A folder named "Prayer" already exists here.',
  );
  await expect(assertNoCaseCollision(folder, ".hidden")).rejects.toThrow('".Hidden"');
  // An entry doesn't collide with itself, so a folder can be renamed to change just its letter
  // case.
  await assertNoCaseCollision(folder, "prayer", join(folder, "Prayer"));
  // A missing folder holds no entries, so nothing collides there.
  await assertNoCaseCollision(join(folder, "missing"), "prayer");
});

/**
 * Both look the same on screen: here the accented letter is one character, below it is a plain
 * letter followed by a combining accent.
 */
const WHOLE = "\u00c9lie";
const IN_PIECES = "E\u0301lie";

test("calls a file as its folder lists it", async () => {
  const folder = await makeTemporaryFolder();
  await mkdir(join(folder, IN_PIECES));
  await writeFile(join(folder, IN_PIECES, "Ruth.md"), "");
  expect(await asListed(join(folder, WHOLE, "Ruth.md"))).toBe(join(folder, IN_PIECES, "Ruth.md"));
});

// Others take both for one.
test.runIf(process.platform === "linux")("tells names apart where the disk does", async () => {
  const folder = await makeTemporaryFolder();
  await mkdir(join(folder, IN_PIECES));
  await writeFile(join(folder, IN_PIECES, "Ruth.md"), "");
  // The folder gets its listed spelling, but "ruth.md" stays as written: it differs in case from
  // "Ruth.md", and this disk finds nothing under it.
  expect(await asListed(join(folder, WHOLE, "ruth.md"))).toBe(join(folder, IN_PIECES, "ruth.md"));
  await mkdir(join(folder, WHOLE));
  // With both spellings listed, the exact one wins over its namesake.
  expect(await asListed(join(folder, WHOLE, "a.md"))).toBe(join(folder, WHOLE, "a.md"));
});

test("calls it so, too, where the disk ignores the case of letters", async () => {
  const folder = await makeTemporaryFolder();
  await writeFile(join(folder, "ruth.md"), "");
  // Such a disk finds a file by a name that it doesn't list.
  const listings = new Map([[folder, Promise.resolve(["Ruth.md"])]]);
  // With `folder` as root the walk has a single name to look up, and the prepared listing answers
  // for it.
  expect(await asListed(join(folder, "ruth.md"), folder, listings)).toBe(join(folder, "Ruth.md"));
});
