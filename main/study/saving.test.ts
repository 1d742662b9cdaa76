import { mkdir, readFile, rm, stat, writeFile as write } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { renameFile, writeFile } from "./note-files";

vi.mock("../recovery/snapshots", () => ({ notifyWrite: vi.fn() }));

let folder: string;
let note: string;
const readNote = (path = note) => readFile(path, "utf8");

beforeEach(async () => {
  folder = join(await makeTemporaryFolder(), "Sermons");
  note = join(folder, "Ruth.md");
  await mkdir(folder);
  await write(note, "one\ntwo");
});

test("a save replaces the text that it was made from, and nothing else", async () => {
  expect(await writeFile(note, "one\n2", { texts: ["one\ntwo"] })).toBeUndefined();
  expect(await readNote()).toBe("one\n2");

  await write(note, "another program's");
  expect(await writeFile(note, "one\n3", { texts: ["one\n2"] })).toEqual({
    found: "another program's",
  });
  expect(await readNote()).toBe("another program's");
});

test("a text that the file says already is not written again", async () => {
  const { mtimeNs } = await stat(note, { bigint: true });
  expect(await writeFile(note, "one\ntwo", { texts: ["older"] })).toBeUndefined();
  expect((await stat(note, { bigint: true })).mtimeNs).toBe(mtimeNs);
});

test("a file that has gone is only made anew when asked, with its folder", async () => {
  await rm(folder, { recursive: true });
  expect(await writeFile(note, "new", { texts: ["one\ntwo"] })).toEqual({ found: null });
  await expect(stat(note)).rejects.toThrow("ENOENT");
  expect(await writeFile(note, "new", { texts: ["one\ntwo", null] })).toBeUndefined();
  expect(await readNote()).toBe("new");
});

test("last words are joined with what the file says, wherever it is by now", async () => {
  const origin = { texts: ["one\ntwo"], isLast: true };
  await write(note, "one\nTWO");
  const renamed = renameFile(folder, "Studies");
  await writeFile(note, "one and a half\ntwo", origin);
  expect(await readNote(join(await renamed, "Ruth.md"))).toBe("one and a half\nTWO");
});

test.each([
  ["deleted", () => rm(note)],
  ["emptied", () => write(note, "")],
])("last words wait for a file that another program has %s to replace it", async (_name, clear) => {
  await clear();
  const saving = writeFile(note, "one and a half\ntwo", { texts: ["one\ntwo"], isLast: true });
  await wait(300);
  await write(note, "one\nTWO");
  await saving;
  expect(await readNote()).toBe("one and a half\nTWO");
});

test("last words of a deleted note don't go to one that once had its name", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const renamed = await renameFile(note, "Naomi");
  vi.advanceTimersByTime(5 * 60_000);
  vi.useRealTimers();
  await writeFile(note, "last words of another", { texts: ["another"], isLast: true });
  expect(await readNote(renamed)).toBe("one\ntwo");
});
