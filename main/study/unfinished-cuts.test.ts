/*
 * Plants the record of an unfinished write in a temporary folder, lets `finishCuts` run as at a
 * program start, and compares what the note then says. Records come from `recordCut`, or are put
 * down by hand in two older forms. `finishCuts` only queues its work, so each test waits for
 * `turnsSettled` before it looks.
 */
import { createHash } from "node:crypto";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { turnsSettled } from "./turns";
import { finishCuts, recordCut } from "./unfinished-cuts";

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
  finishCuts();
  await turnsSettled();
  // Empty even where the note was left alone: once the note could be read, `forgetCut` follows
  // either outcome.
  expect(await readdir(records)).toEqual([]);
  return readFile(path, "utf8");
}

test.each([
  ["torn", "NEW רות old OLD", "NEW רות text"],
  ["not cut", "NEW רות textOLD", "NEW רות text"],
  ["not begun", "old רות old OLD", "NEW רות text"],
  ["written to since", "NEW רות old old", "NEW רות old old"],
])("a text whose write was %s", async (_name, found, text) => {
  await recordCut(path, Buffer.from("NEW רות text"), Buffer.from("old רות old OLD"));
  expect(await startWith(found)).toBe(text);
});

test("a text whose disk was away", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  await recordCut(path, Buffer.from("new"), Buffer.from("new old"));
  // No "Tent.md" exists yet, so reading it fails, which gives the one warning and leaves the
  // record in place.
  finishCuts();
  await turnsSettled();
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  expect(await startWith("new old")).toBe("new");
});

const hashOf = (text: string) => createHash("sha256").update(text).digest("hex");

// In the third case "NEd old" agrees with "NEW" for 2 bytes, and its rest "d old" is that of "old
// old", so "NEW" is written whole. In the fourth only 2 of 3 + 7 bytes follow the line, so the
// note stays.
test.each([
  ["a short text", { length: 3, hash: hashOf("NEW old") }, "", "NEW old", "NEW"],
  ["a short text, written to since", { length: 3, hash: hashOf("NEW old") }, "", "old", "old"],
  ["a long text", { length: 3, oldLength: 7 }, "\nNEWold old", "NEd old", "NEW"],
  ["a long text, and was killed there", { length: 3, oldLength: 7 }, "\nNE", "old", "old"],
])(
  "understands what an earlier version has recorded of %s",
  async (_name, cut, texts, found, text) => {
    await mkdir(records);
    const record = JSON.stringify({ path, ...cut }) + texts;
    await writeFile(join(records, `${hashOf(path).slice(0, 20)}.json`), record);
    expect(await startWith(found)).toBe(text);
  },
);
