/*
 * Checks the helpers that turn a proposed name into one a folder can take: cleaning it, numbering
 * it, and refusing one that differs from an existing entry only in letter case. The first two work
 * on strings alone; the last runs against a real temporary folder.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { assertNoCaseCollision, cleanNewName, numberedNames } from "./names";

test.each([
  [" Psalm 23: a song? ", "Psalm 23 a song"],
  ["a/b\\c", "abc"],
  ["..hidden", "hidden"],
  [". . .", ""],
  ["<>|", ""],
])("makes of the proposed name %j the name %j", (proposed, name) => {
  expect(cleanNewName(proposed)).toBe(name);
});

test("numbers a name before its extension, up to 999", () => {
  const names = Array.from(numberedNames("Sermon", ".md"));
  expect(names.slice(0, 3)).toEqual(["Sermon.md", "Sermon 1.md", "Sermon 2.md"]);
  expect([names.length, names.at(-1)]).toEqual([1000, "Sermon 999.md"]);
});

test("cuts a name that no file system takes, and leaves room for its number", () => {
  // The name has 600 bytes, two for each letter. ".md" leaves 252 of 255 bytes, so 126 letters; "
  // 1.md" leaves 250, so 125, and the cut name ends one letter earlier.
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
  // The entry in the third argument doesn't count as a collision, so "Prayer" can become "prayer".
  await assertNoCaseCollision(folder, "prayer", join(folder, "Prayer"));
  await assertNoCaseCollision(join(folder, "missing"), "prayer");
});
