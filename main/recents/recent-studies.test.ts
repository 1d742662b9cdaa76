/*
 * Checks the list of recent studies against real folders: a list is written, folders are renamed,
 * moved, deleted or replaced, and the next read must give the right paths and marks. Reading also
 * writes back what it found, so several tests look at `recents.json` itself through `stored`. A
 * folder is recognised by its inode and device, which a rename within one disk leaves as they are.
 * It must also be older than the study's `lastOpenedAt`, so the times given here often decide the
 * outcome.
 */
import { mkdir, readFile, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { oddDisk } from "../../test/harness/odd-disk";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { readRecents, recentsSettled, writeRecents } from "./recent-studies";

// Vitest hoists this call above the imports, so the factory loads the harness itself instead of
// relying on the import at the top.
vi.mock("node:fs/promises", async (load) => {
  const { actLikeOddDisk } = await import("../../test/harness/odd-disk");
  return actLikeOddDisk(await load());
});

let folder: string;
let recentsFile: string;

beforeEach(async () => {
  folder = await makeTemporaryFolder();
  recentsFile = join(folder, "recents.json");
  setAppFolders({ userData: folder, documents: folder, resources: folder });
});

const store = (recents: unknown) => writeFile(recentsFile, JSON.stringify(recents));
const stored = async () => JSON.parse(await readFile(recentsFile, "utf-8"));

/** A study as the window names it, and its folder, which was made before it was opened. */
const makeStudy = async (name: string, lastOpenedAt = Date.now() + 1000) => {
  // The default time lies a second ahead, so that the folder made here counts as older than the
  // last opening. Without that, no renamed or moved folder would be followed.
  const path = join(folder, "studies", name);
  await mkdir(path, { recursive: true });
  return { name, path, lastOpenedAt };
};
const identityOf = async (path: string) => {
  const { ino, dev } = await stat(path);
  return { inode: ino, dev };
};

test("keeps the window's order, with the identity of each folder that exists", async () => {
  const ruth = await makeStudy("Ruth");
  // No folder is made for this one, so writing finds no identity and stores the record as it came.
  // Writing doesn't set `missing` either; that is left to reading.
  const gone = { name: "Gone", path: join(folder, "Gone"), lastOpenedAt: 9 };
  await writeRecents([ruth, gone]);
  expect(await stored()).toEqual([{ ...ruth, ...(await identityOf(ruth.path)) }, gone]);
});

test("follows a renamed folder, and marks one that is gone until it is back", async () => {
  const ruth = await makeStudy("Ruth");
  const acts = await makeStudy("Acts");
  await writeRecents([ruth, acts]);
  const identity = await identityOf(ruth.path);
  const renamed = join(folder, "studies", "Ruth and Boaz");
  await rename(ruth.path, renamed);
  // Acts leaves the parent folder, where the search among siblings can't find it, and no other
  // entry has its numbers. So it is marked as missing, while Ruth is found beside its old path.
  await rename(acts.path, join(folder, "Acts"));

  const expected = [
    { ...ruth, ...identity, name: "Ruth and Boaz", path: renamed, formerPath: ruth.path },
    { ...acts, ...(await identityOf(join(folder, "Acts"))), missing: true },
  ];
  expect(await readRecents()).toEqual(expected);
  expect(await stored()).toEqual(expected);

  // A new folder at the old path is enough to bring the study back. The moved one still exists, so
  // this one has other numbers, and the record takes them over.
  await mkdir(acts.path);
  const again = { ...acts, ...(await identityOf(acts.path)) };
  expect(await readRecents()).toEqual([expected[0], again]);
});

test("lists a renamed study once, though it was opened under its new name too", async () => {
  const old = await makeStudy("Ruth");
  await writeRecents([old]);
  const path = join(folder, "studies", "Boaz");
  await rename(old.path, path);
  // Both entries lead to `path` once the old one is followed. The first stays, with its own time
  // of 2, and takes only `formerPath` from the second.
  await writeRecents([{ name: "Boaz", path, lastOpenedAt: 2 }, ...(await stored())]);
  const identity = await identityOf(path);
  const boaz = { name: "Boaz", path, lastOpenedAt: 2, ...identity, formerPath: old.path };
  expect(await readRecents()).toEqual([boaz]);
  expect(await stored()).toEqual([boaz]);
});

test("takes no new folder beside a deleted one for it, though that has got its number", async () => {
  // Opened at 1 ms after 1970, long before the folder was made. The renamed folder keeps the
  // number and so plays a new one that got it from the disk; being younger than the last opening,
  // it is refused.
  const ruth = await makeStudy("Ruth", 1);
  await writeRecents([ruth]);
  await rename(ruth.path, join(folder, "studies", "Acts"));
  expect(await readRecents()).toMatchObject([{ path: ruth.path, missing: true }]);
});

test.each([
  ["follows a study that is opened where it was moved to", {}, true],
  ["takes no new folder with a deleted one's number for it", { lastOpenedAt: 1 }, false],
  ["takes no folder of another disk for it", { path: "/proc/Ruth" }, false],
])("%s", async (_name, changes, isFollowed) => {
  const ruth = await makeStudy("Ruth");
  const path = join(folder, "Sermons", "Ruth");
  // `changes` comes last, so a case can make the last opening older than the folder, or put the
  // study under `/proc`, which on Linux is a file system of its own.
  const listed = { ...ruth, ...(await identityOf(ruth.path)), ...changes };
  await mkdir(join(folder, "Sermons"));
  await rename(ruth.path, path);
  await writeRecents([{ name: "Ruth", path, lastOpenedAt: 1 }, listed]);
  // When the study is followed, both records end at one path and the second is dropped, so `other`
  // is undefined. Otherwise it stays in the list, marked as missing.
  const [opened, other] = await readRecents();
  expect(opened?.formerPath).toBe(isFollowed ? ruth.path : undefined);
  expect(other?.missing).toBe(isFollowed ? undefined : true);
});

test("follows a moved study also when its old place was removed from the list", async () => {
  const ruth = await makeStudy("Ruth");
  await writeRecents([ruth]);
  const path = join(folder, "Ruth");
  await rename(ruth.path, path);
  expect(await readRecents()).toMatchObject([{ path: ruth.path, missing: true }]);
  // The read above has stored the study as missing, so the empty list doesn't erase it: it stays
  // in the file with `isRemoved`, and readers don't get it.
  await writeRecents([]);
  expect(await readRecents()).toEqual([]);
  await writeRecents([{ name: "Ruth", path, lastOpenedAt: 1 }]);
  expect(await readRecents()).toMatchObject([{ path, formerPath: ruth.path }]);
  // The hidden record has led to the new place and was merged into the entry there, so only one is
  // left.
  expect(await stored()).toHaveLength(1);
});

test.runIf(process.platform === "linux")(
  "takes no other disk for a study that was the whole of one",
  async () => {
    // `/proc` lies beside `/Stick` and has the very numbers of this record, so the search among
    // siblings does find it. It is refused because its device is not that of `/`, their parent.
    const stick = {
      name: "Stick",
      path: "/Stick",
      lastOpenedAt: 1,
      ...(await identityOf("/proc")),
    };
    await writeRecents([stick]);
    expect(await readRecents()).toEqual([{ ...stick, missing: true }]);
  },
);

test("takes a plain file in the folder's place for a missing study", async () => {
  const { path } = await makeStudy("Ruth");
  await writeRecents([{ name: "Ruth", path, lastOpenedAt: 1 }]);
  await rm(path, { recursive: true });
  // Something exists at the path again, but only a directory yields an identity.
  await writeFile(path, "");
  expect(await readRecents()).toMatchObject([{ path, missing: true }]);
});

test("lists the studies of a disk that doesn't answer as they were, and asks it once", async () => {
  const studies = await Promise.all(["Ruth", "Acts", "Mark"].map((name) => makeStudy(name)));
  await writeRecents(studies);
  const before = await stored();
  // Deleted before the disk falls silent, so the reads below would show it as missing if they got
  // an answer.
  await rm(join(folder, "studies/Acts"), { recursive: true });
  let answer = () => {};
  const end = new Promise<void>((resolve) => {
    answer = resolve;
  });
  let questionCount = 0;
  oddDisk.silence = {
    folder: join(folder, "studies"),
    // A getter, so that the test can count how often the harness takes the promise. Two reads of
    // three studies may leave only one question waiting.
    get end() {
      questionCount++;
      return end;
    },
  };
  expect(await readRecents()).toEqual(before);
  expect(await readRecents()).toEqual(before);
  expect(questionCount).toBe(1);

  answer();
  await end;
  expect(await readRecents()).toEqual([before[0], { ...before[1], missing: true }, before[2]]);
});

test("loses no study that is opened while the list is read", async () => {
  const ruth = await makeStudy("Ruth");
  const acts = await makeStudy("Acts");
  await store([ruth]); // without its identity, so reading has something to write
  // Nothing is awaited in between, so the queue holds a read, a write and a read, in this order.
  // If the first read gave up its turn before writing back, its older list could replace the new
  // one.
  const reading = readRecents();
  const writing = writeRecents([acts, ruth]);
  expect((await readRecents()).map(({ name }) => name)).toEqual(["Acts", "Ruth"]);
  expect((await reading).map(({ name }) => name)).toEqual(["Ruth"]);
  await writing;
  expect((await stored()).map(({ name }: { name: string }) => name)).toEqual(["Acts", "Ruth"]);
});

// Text that can't be parsed gives an empty list, while a bad entry costs only itself. Of the 25
// studies numbered 0 to 24, those from 0 to 19 stay; an empty name is accepted, an empty path is
// not.
test.each([
  ["no file", null, []],
  ["a record", "{}", []],
  ["half a file", '[{ "name": "Ru', []],
  [
    "a list with entries that are none",
    JSON.stringify([
      { name: "No time", path: "/a" },
      { name: "No path", path: "", lastOpenedAt: 1 },
      null,
      { name: "a", path: "/nowhere/a", lastOpenedAt: 1 },
    ]),
    ["/nowhere/a"],
  ],
  [
    "more than twenty studies",
    JSON.stringify(
      Array.from({ length: 25 }, (_, i) => ({ name: "", path: `/nowhere/${i}`, lastOpenedAt: 1 })),
    ),
    Array.from({ length: 20 }, (_, i) => `/nowhere/${i}`),
  ],
])("reads %s", async (_name, text, paths) => {
  if (text !== null) await writeFile(recentsFile, text);
  expect((await readRecents()).map(({ path }) => path)).toEqual(paths);
});

test("drops from the window's list what is no study, and refuses what is no list", async () => {
  const ruth = await makeStudy("Ruth");
  // The first entry has no path and no time and is dropped; of the 31 that remain, 20 are stored.
  // Entries with the same path are merged by reading, not by writing.
  await writeRecents([{ name: "Ruth" }, ruth, ...Array(30).fill({ ...ruth, name: "" })]);
  expect(await stored()).toHaveLength(20);
  expect((await stored())[0].name).toBe(basename(ruth.path));
  await expect(writeRecents({ 0: ruth })).rejects.toThrow("invalid recents payload");
});

test("writes nothing when nothing has changed", async () => {
  await writeRecents([await makeStudy("Ruth")]);
  const before = await stat(recentsFile);
  await readRecents();
  await recentsSettled();
  // The content would look the same after a needless write, but a file put in the place of the old
  // one would have another number.
  expect((await stat(recentsFile)).ino).toBe(before.ino);
});
