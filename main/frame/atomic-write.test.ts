/*
 * Checks that files are replaced whole and leave no temporary file beside them, and that a held
 * file is tried again for a limited time. The tests work on a real temporary folder and list it
 * afterwards, as a forgotten temporary file would show there.
 */
import { mkdir, readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { atomicWriteFile, atomicWriteJson, retryWhileHeld } from "./atomic-write";

let folder: string;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
});

test("writes into a folder that doesn't exist yet, indented and without a last line break", async () => {
  const target = join(folder, "new", "deeper", "order.json");
  await atomicWriteJson(target, { "": ["Ruth.md"] });
  expect(await readFile(target, "utf-8")).toBe('{\n  "": [\n    "Ruth.md"\n  ]\n}');
});

test("replaces the old content whole, though two write at once", async () => {
  const target = join(folder, "note.md");
  await atomicWriteFile(target, "a much longer text than the one that comes after it");
  // Both writes may start in the same millisecond of the same process; the random part of the
  // temporary name keeps them apart.
  await Promise.all([atomicWriteFile(target, "שלום"), atomicWriteFile(target, "שלום")]);
  expect(await readFile(target, "utf-8")).toBe("שלום");
  expect(await readdir(folder)).toEqual(["note.md"]);
});

// Each name is exactly 255 bytes long: 252 + 3, 126 × 2 + 3 and 63 × 4 + 3. The temporary name
// adds a suffix, so the write works only if the name is cut to make room, counted in bytes and not
// in characters.
test.each([
  ["letters of one byte", `${"a".repeat(252)}.md`],
  ["letters of two bytes", `${"ש".repeat(126)}.md`],
  ["characters of four bytes", `${"🕊".repeat(63)}.md`],
])("writes a file with the longest possible name, in %s", async (_name, name) => {
  await atomicWriteFile(join(folder, name), "text");
  expect(await readdir(folder)).toEqual([name]);
});

test("writes content that comes in pieces", async () => {
  const target = join(folder, "snapshots");
  await atomicWriteFile(target, piecesOf("one\n", Buffer.from("two\n")));
  expect(await readFile(target, "utf-8")).toBe("one\ntwo\n");
});

test("leaves nothing behind when the rename fails", async () => {
  const target = join(folder, "taken");
  // A file can't be renamed over a folder that has something in it. The error code differs by
  // platform.
  await mkdir(join(target, "by a folder"), { recursive: true });
  await expect(atomicWriteFile(target, "text")).rejects.toThrow(/EISDIR|ENOTEMPTY|EPERM/);
  expect(await readdir(folder)).toEqual(["taken"]);
});

// Three failures cost about 75 ms of waiting, well within the second allowed. A thousand would
// take 25 s, so the last error comes through. ENOSPC isn't a sign of a held file and is thrown at
// once.
test.each([
  ["waits for a file that is held for a moment", { failures: 3, code: "EPERM" }, "done"],
  ["gives up on a file that stays held", { failures: 1000, code: "EBUSY" }, "EBUSY"],
  ["doesn't wait where waiting can't help", { failures: 1, code: "ENOSPC" }, "ENOSPC"],
])("%s", async (_name, { failures, code }, expected) => {
  let failuresLeft = failures;
  const outcome = retryWhileHeld(async () => {
    // "win32" is passed in because other platforms run the step just once.
    if (failuresLeft-- > 0) throw Object.assign(new Error(code), { code });
  }, "win32");
  expect(
    await outcome.then(
      () => "done",
      (error) => error.message,
    ),
  ).toBe(expected);
});

async function* piecesOf(...pieces: (string | Uint8Array)[]) {
  yield* pieces;
}
