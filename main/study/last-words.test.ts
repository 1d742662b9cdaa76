/*
 * Plays through the end of a window, or of the whole program, while a note is missing, half
 * written, renamed or on a disk that doesn't answer. Each test starts with a study of one note and
 * an empty folder for the program's own data. The window's text, the text it was made from and the
 * file's present text differ by line, so a right join shows both changes. A killed program is
 * imitated by undoing the finished work on disk and putting its record back before the late words
 * are said.
 */
import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import { emptyWorkspace } from "../../shared/saved-layout";
import { emptyTabGroup } from "../../shared/workspace";
import { oddDisk } from "../../test/harness/odd-disk";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { appFolders, setAppFolders } from "../frame/folders";
import { getSnapshotImpl } from "../recovery/browsing";
import { followRenamedStudy } from "../recovery/snapshots";
import {
  forgetLastWords,
  listLastWords,
  renameSoonerOrLater,
  sayLateWords,
  writeLastWords,
} from "./last-words";
import { readWorkspace, writeWorkspace } from "./layout-files";
import { renameFile } from "./note-files";

// Vitest lifts this call above the imports, so the harness has to be loaded inside the factory.
// The wrapped module is what lets a test silence the disk for one folder.
vi.mock("node:fs/promises", async (load) => {
  const { actLikeOddDisk } = await import("../../test/harness/odd-disk");
  return actLikeOddDisk(await load());
});

let folder: string;
let note: string;
const readNote = (path = note) => readFile(path, "utf8");
/** The texts that closed windows could not write. */
const readKept = async () =>
  Promise.all(
    (await listLastWords()).map(({ vaultRoot, relativePath, ts }) =>
      getSnapshotImpl(vaultRoot, relativePath, ts),
    ),
  );

beforeEach(async () => {
  const userData = await makeTemporaryFolder();
  setAppFolders({ userData, documents: userData, resources: userData });
  folder = join(await makeTemporaryFolder(), "Sermons");
  note = join(folder, "Ruth.md");
  await mkdir(folder);
  await writeFile(note, "one\ntwo");
});

// The window changed line one and the other program line two, both starting from "one\ntwo", so
// the join takes "one and a half" from the window and "TWO" from the file.
test("last words are joined with what the file says, wherever it is by now", async () => {
  await writeFile(note, "one\nTWO");
  // Not awaited, so that the words are spoken under the old path while the rename is under way.
  const renamed = renameFile(folder, "Studies");
  await writeLastWords(note, "one and a half\ntwo", ["one\ntwo"]);
  expect(await readNote(join(await renamed, "Ruth.md"))).toBe("one and a half\nTWO");
  expect(await listLastWords()).toEqual([]);
});

// None of these states may be taken for the final text: joining with "on" or with nothing would
// lose the "TWO" that is still to come.
test.each([
  ["deleted", () => rm(note)],
  ["emptied", () => writeFile(note, "")],
  ["begun", () => writeFile(note, "on")],
])("last words wait for a file that another program has %s to write it", async (_name, begin) => {
  await begin();
  const saying = writeLastWords(note, "one and a half\ntwo", ["one\ntwo"]);
  await wait(300);
  await writeFile(note, "one\nTWO");
  // Null also shows that the copy kept during the wait was dropped again once the join had
  // succeeded.
  expect(await saying).toBeNull();
  expect(await readNote()).toBe("one and a half\nTWO");
  expect(await listLastWords()).toEqual([]);
});

// Three ways for the join to fail for good: no file at the path, no folder around it, and a folder
// where the file should be. Each one has to end with the text in a snapshot and an entry in the
// list.
test.each([
  ["its note has gone", () => rm(note)],
  ["its study has another name", () => rename(folder, `${folder} of 2026`)],
  ["its note can't be written", () => rm(note).then(() => mkdir(note))],
])("last words are kept until the person has heard of them when %s", async (_name, disturb) => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await disturb();
  const kept = await writeLastWords(note, "one and a half\ntwo", ["one\ntwo"]);
  expect(await readKept()).toEqual(["one and a half\ntwo"]);

  if (kept) await forgetLastWords(kept);
  expect(await listLastWords()).toEqual([]);
});

test("the offer of last words follows a note, and a study, that gets another name", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await mkdir(join(folder, ".quillmarsh"));
  await rm(note).then(() => mkdir(note)); // so that it can't be written
  await writeLastWords(note, "one and a half\ntwo", ["one\ntwo"]);
  // Ruth.md is a folder by now, yet it is renamed like a note and keeps its ending, hence Naomi.md
  // below.
  await renameFile(note, "Naomi");
  expect(await readKept()).toEqual(["one and a half\ntwo"]);

  const renamed = `${folder} of 2026`;
  await rename(folder, renamed);
  // The folder was renamed directly on disk, so the list has to be told of it.
  await followRenamedStudy(folder, renamed);
  expect(await listLastWords()).toMatchObject([{ vaultRoot: renamed, relativePath: "Naomi.md" }]);
});

/** Until it is written whole it has another ending. */
const RECORD_NAME = expect.stringMatching(/\.json$/);

test("last words for a disk that doesn't answer are written at the next start", async () => {
  const records = join(appFolders().userData, "late-words");
  let answer = () => {};
  // The resolver is taken out of the promise so that the test decides when the disk answers.
  const end = new Promise<void>((resolve) => {
    answer = resolve;
  });
  oddDisk.silence = { folder, end };
  const saying = writeLastWords(note, "one and a half\ntwo", ["one\ntwo"]);
  // The record is written only after a second of silence, so the wait needs more than Vitest's
  // usual one second.
  await vi.waitFor(async () => expect(await readdir(records)).toEqual([RECORD_NAME]), 5000);
  const [name = ""] = await readdir(records);
  // Has to be copied before the disk answers, as the record is deleted as soon as the words are in
  // their note.
  const record = await readFile(join(records, name));
  answer();
  expect(await saying).toBeNull();
  expect(await readdir(records)).toEqual([]);

  await writeFile(note, "one\nTWO"); // as if the program had been killed
  // The same record under the same name is what the next start would find, with the note back at
  // the state before the join.
  await writeFile(join(records, name), record);
  await sayLateWords();
  expect(await readNote()).toBe("one and a half\nTWO");
  expect(await readdir(records)).toEqual([]);
});

test("a new name that a silent disk held up is given at the next start, and the tabs follow", async () => {
  const records = join(appFolders().userData, "late-words");
  // The saved layout names the note by its old path, and no window is there to correct it.
  const root = { ...emptyTabGroup(), tabs: [note], activeTab: note };
  await mkdir(join(folder, ".quillmarsh"));
  await writeWorkspace(folder, { ...emptyWorkspace(), root });
  let answer = () => {};
  const end = new Promise<void>((resolve) => {
    answer = resolve;
  });
  oddDisk.silence = { folder, end };
  const renaming = renameSoonerOrLater(note, "Naomi");
  await vi.waitFor(async () => expect(await readdir(records)).toEqual([RECORD_NAME]), 5000);
  const [name = ""] = await readdir(records);
  const record = await readFile(join(records, name));
  answer();
  const renamed = await renaming;
  expect(await readdir(records)).toEqual([]);

  await rename(renamed, note); // as if the program had been killed
  await writeFile(join(records, name), record);
  await sayLateWords();
  expect(await readNote(renamed)).toBe("one\ntwo");
  // After a late rename the layout is read and saved again, and saving gives the tab of a note
  // that has gone its new path.
  expect(await readWorkspace(folder)).toMatchObject({ root: { activeTab: renamed } });
  expect(await readdir(records)).toEqual([]);
});

test("last words reach their note also where nothing can be kept", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // A folder of that name can't be written as a file, so keeping the words fails; that is logged,
  // and the join has to go on regardless.
  await mkdir(join(appFolders().userData, "last-words.json"));
  await writeFile(note, "one\nTWO");
  expect(await writeLastWords(note, "one and a half\ntwo", ["one\ntwo"])).toBeNull();
  // The null above would also come back if both keeping and joining had failed, so only the file's
  // text proves the join.
  expect(await readNote()).toBe("one and a half\nTWO");
});

test("last words of a deleted note don't go to one that once had its name", async () => {
  // Has to come before the rename, so that a timer started by it can be run forward. Only
  // setTimeout is replaced; file work goes on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const renamed = await renameFile(note, "Naomi");
  // Within this time the old name still leads to the new one. After it, words for Ruth.md must no
  // longer end up in Naomi.md.
  vi.advanceTimersByTime(5 * 60_000);
  vi.useRealTimers();
  await writeLastWords(note, "last words of another", ["another"]);
  expect(await readNote(renamed)).toBe("one\ntwo");
});
