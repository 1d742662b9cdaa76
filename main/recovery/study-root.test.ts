/*
 * Checks the climb from a note to its study on real temporary folders, and the resolving of
 * relative paths on strings alone. The first test builds up one tree step by step, so each
 * expectation depends on the folders made before it.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { findVaultRoot, resolveSafeVaultRelPath } from "./study-root";

test("finds the nearest study above a file, else takes the file's folder", async () => {
  const outer = await makeTemporaryFolder();
  const inner = join(outer, "Sermons", "2026");
  const note = join(inner, "Advent", "John 1.md");
  // Nothing of this path exists on disk yet: a failed `stat` counts as no marker, and the climb
  // goes on.
  expect(await findVaultRoot(note)).toBe(dirname(note));

  await mkdir(join(outer, ".quillmarsh"));
  expect(await findVaultRoot(note)).toBe(outer);

  await mkdir(inner, { recursive: true });
  await writeFile(join(inner, ".quillmarsh"), "a file marks no study");
  expect(await findVaultRoot(note)).toBe(outer);
  await mkdir(join(inner, "Advent", ".quillmarsh"), { recursive: true });
  expect(await findVaultRoot(note)).toBe(join(inner, "Advent"));
});

test("looks no further than 64 folders up", async () => {
  const study = await makeTemporaryFolder();
  await mkdir(join(study, ".quillmarsh"));
  const noteBelow = (folders: number) => join(study, ...Array(folders).fill("a"), "note.md");
  // The note's own folder counts as the first of the 64. With 63 folders between, the study is the
  // 64th looked at; with 64 it would be the 65th, so the fallback answers.
  expect(await findVaultRoot(noteBelow(63))).toBe(study);
  expect(await findVaultRoot(noteBelow(64))).toBe(dirname(noteBelow(64)));
});

test.each([
  ["Ruth.md", "Ruth.md"],
  ["Sermons/./2026/../Ruth.md", "Sermons/Ruth.md"],
  ["", ""],
  ["../Ruth.md", null],
  ["Sermons/../../Ruth.md", null],
  ["..", null],
  ["/study/Ruth.md", null],
])("resolves %j inside the study to %j", (given, relativePath) => {
  // An absolute path is refused even when it points into the study, as the last row does.
  const note = resolveSafeVaultRelPath("/study/", given);
  expect(note?.relativePath ?? null).toBe(relativePath);
});
