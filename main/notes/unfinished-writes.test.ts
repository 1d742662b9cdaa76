/*
 * Plays a crash in the midst of a write: `keepWrite` or a handmade record says what was to be
 * written, `startWith` puts a possible leftover on the disk and runs `finishWrites`, and the test
 * reads what became of it. The record has to be there before `startWith`, which also expects that
 * none is left afterwards.
 */
import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { replaceText } from "./note-text";
import { turnsSettled } from "./turns";
import { finishWrites, keepWrite } from "./unfinished-writes";

let folder: string;
let path: string;
let records: string;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  path = join(folder, "Tent.md");
  records = join(folder, "unfinished-cuts");
});

/** What a new start makes of a file that says `found`. */
async function startWith(found: string): Promise<string> {
  await writeFile(path, found);
  // Returns before the work is done, but has taken the turns by then, so `turnsSettled` has
  // something to wait for.
  finishWrites();
  await turnsSettled();
  expect(await readdir(records)).toEqual([]);
  return readFile(path, "utf8");
}

/** A long text of as many parts as there are letters. The disk takes each part whole or not at all. */
const fill = (letters: string) => letters.replace(/./gs, (letter) => letter.repeat(50 * 1024));

// Each letter stands for 100 sectors of 512 bytes, so parts change only where a sector ends.
// "NNoo" counts as torn: its first half is the new text, the third part the old one, and the last
// is what the cut would have removed. In "NNNx" the last part fits neither text, so the file
// stays. "NNNNx" is longer than both texts.
test.each([
  ["torn", "NNoo", "NNN", "oooo", "NNN"],
  ["torn in many places", "oNoN", "NNNN", "ooo", "NNNN"],
  ["taken by the disk in parts, as it grew", "No\0N", "NNNN", "oo", "NNNN"],
  ["not cut", "NNNo", "NNN", "oooo", "NNN"],
  ["not begun", "oooo", "NNN", "oooo", "NNN"],
  ["written to since", "NNNx", "NNN", "oooo", "NNNx"],
  ["written to since, at its end", "NNNNx", "NNNN", "oo", "NNNNx"],
])("a text whose write was %s", async (_name, found, text, before, result) => {
  await keepWrite(path, Buffer.from(fill(text)), Buffer.from(fill(before)));
  expect(await startWith(fill(found))).toBe(fill(result));
});

test("a long text that was put back since", async () => {
  await keepWrite(path, Buffer.from(fill("NNN")), Buffer.from(fill("ooo")));
  // Has to drop the record. Otherwise the old text would pass for a write that had not begun, and
  // the next start would turn it into "NNN".
  await replaceText(path, fill("ooo"));
  expect(await startWith(fill("ooo"))).toBe(fill("ooo"));
});

test("a text whose disk was away", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await keepWrite(path, Buffer.from("Ruth — רות"), Buffer.from("Ruth — רות and Naomi"));
  // There is no file at the path yet, so reading it fails, which gives one warning and keeps the
  // record for the second start below.
  finishWrites();
  await turnsSettled();
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  // The length in the record counts bytes: 15 for these 10 characters. A cut at 10 would split the
  // first Hebrew letter.
  expect(await startWith("Ruth — רות and Naomi")).toBe("Ruth — רות");
});

const hashOf = (text: string) => createHash("sha256").update(text).digest("hex");

// Without texts, a record can only lead to a cut, and only if its hash is that of the whole file.
// With texts but no hash, the new text is taken as it stands if all 3 bytes are there; "NE" has 2,
// so the file is left alone.
test.each([
  ["a short text", { length: 3, hash: hashOf("NEW old") }, "", "NEW old", "NEW"],
  ["a short text, written to since", { length: 3, hash: hashOf("NEW old") }, "", "old", "old"],
  ["a long text", { length: 3, oldLength: 7 }, "\nNEWold old", "NEW old", "NEW"],
  ["a long text, and was killed there", { length: 3, oldLength: 7 }, "\nNE", "old", "old"],
])(
  "understands what an earlier version has recorded of %s",
  async (_name, cut, texts, found, text) => {
    await mkdir(records);
    const record = JSON.stringify({ path, ...cut }) + texts;
    // The name must be the one that `forgetWrite` works out from the path, or the record would
    // stay behind and fail the check in `startWith`.
    await writeFile(join(records, `${hashOf(path).slice(0, 20)}.json`), record);
    expect(await startWith(found)).toBe(text);
  },
);
