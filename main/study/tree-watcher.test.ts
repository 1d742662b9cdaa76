/*
 * Runs the watcher on real temporary folders and checks which messages go out to the windows. A
 * test starts it, changes files directly, as another program would, or through the app's own
 * saving, and then takes what was broadcast with `events`. Silence is checked the same way, by an
 * empty list. The module has one watcher for all tests, so it is stopped after each, and the
 * record of broadcasts is emptied before the next.
 */
import {
  appendFile,
  mkdir,
  mkdtemp,
  rename,
  rm,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { oddDisk } from "../../test/harness/odd-disk";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { broadcast } from "../frame/windows";
import { writeAttachment } from "./attachments";
import { readFile, writeFile as saveNote } from "./note-files";
import { isActiveStudyRoot, startTreeWatcher, stopTreeWatcher } from "./tree-watcher";

// Vitest lifts this call above the imports, so the factory has to load the harness itself.
vi.mock("node:fs/promises", async (load) => {
  const { actLikeOddDisk } = await import("../../test/harness/odd-disk");
  return actLikeOddDisk(await load());
});
vi.mock("../frame/windows", { spy: true });
vi.mock("../recovery/snapshots", () => ({ notifyWrite: vi.fn() }));

/** Longer than the watcher waits for the end of a burst. */
const QUIET_MS = 500;

let study: string;
let note: string;

beforeEach(async () => {
  study = join(await makeTemporaryFolder(), ".study");
  note = join(study, "Ruth.md");
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await writeFile(note, "Text");
  vi.mocked(broadcast).mockClear();
});

afterEach(stopTreeWatcher);

/** What the windows were told when all has been quiet for a while. */
async function events(): Promise<unknown[]> {
  await sleep(QUIET_MS);
  // Taking the calls out leaves the list empty, so the next call returns only what came after this
  // one.
  return vi.mocked(broadcast).mock.calls.splice(0);
}

const treeChanged = (root = study) => ["study:tree-changed", root] as const;

test("tells once of a burst of new, renamed and removed files, and not of hidden ones", async () => {
  const root = `${study}/`;
  await startTreeWatcher(root);
  // The slash at the root's end makes no difference, as both paths are resolved before they are
  // compared.
  expect([isActiveStudyRoot(study), isActiveStudyRoot(""), isActiveStudyRoot(null)]).toEqual([
    true,
    false,
    false,
  ]);
  await writeFile(join(study, ".quillmarsh/workspace.json"), "{}");
  await saveNote(note, "New text");
  expect(await events()).toEqual([]);

  await mkdir(join(study, "Sermons"));
  await writeFile(join(study, "Sermons/map.png"), "");
  await rename(note, join(study, "Sermons/Ruth.md"));
  const added = ["study:file-content-changed", join(study, "Sermons/map.png")];
  // The tree's timer runs for 150 ms and the picture's for 300, hence this order. The moved note
  // brings no message of its own: among added files only attachments get one.
  expect(await events()).toEqual([treeChanged(root), added]);

  await rm(join(study, "Sermons"), { recursive: true });
  // Stopping clears the timers and the root at once, so the removal just made is not told.
  await stopTreeWatcher();
  expect(await events()).toEqual([]);
  expect(isActiveStudyRoot(study)).toBe(false);
});

test("announces what another program writes, and nothing that we write ourselves", async () => {
  await startTreeWatcher(study);
  for (let i = 0; i < 20; i++) {
    await saveNote(note, `Text ${i}`);
    await sleep(10);
  }
  expect(await events()).toEqual([]);

  const changed = ["study:file-content-changed", note];
  void saveNote(note, "Ours");
  await readFile(note);
  await appendFile(note, " and theirs");
  expect(await events()).toContainEqual(changed);

  // As editors save that put a new file in the place of the old one.
  await writeFile(join(study, ".new"), "Ours and thirds");
  // The new text is as long as the old, 15 characters, and now its date is older too. Neither a
  // different size nor a later time gives the change away.
  await utimes(join(study, ".new"), 0, 0);
  await rename(join(study, ".new"), note);
  expect(await events()).toEqual([changed]);

  await appendFile(join(study, ".quillmarsh/x.md"), "hidden");
  expect(await events()).toEqual([]);
});

test("announces a picture once another program has done with it, and none that we put there", async () => {
  await startTreeWatcher(study);
  const { relPath } = await writeAttachment({
    studyPath: study,
    relPath: "map.png",
    bytes: new Uint8Array(9),
  });
  expect(await events()).toEqual([treeChanged()]);
  // Each write restarts the wait of 300 ms and the next one comes after about 100, so a single
  // message follows the last.
  for (let i = 0; i < 5; i++) {
    await appendFile(join(study, relPath), "more");
    await sleep(100);
  }
  expect(await events()).toEqual([["study:file-content-changed", join(study, relPath)]]);
});

test("looks at nothing beside the study when the folder above it has gone", async () => {
  const outside = await makeTemporaryFolder();
  const inner = join(outside, "Studies/Ruth");
  await mkdir(join(inner, "Notes"), { recursive: true });
  await mkdir(join(outside, "Sermons"));
  await startTreeWatcher(inner);
  await rm(join(outside, "Studies"), { recursive: true });
  await events();
  await writeFile(join(outside, "Sermons/Acts.md"), "");
  expect(await events()).toEqual([]);
});

test("watches another study while the disk of the last one is silent", async () => {
  oddDisk.silence = { folder: study, end: new Promise(() => {}) };
  // Not awaited, since its disk never answers. If it still held the queue, the start below would
  // wait until the test's time limit.
  void startTreeWatcher(study);
  await sleep(100);
  await startTreeWatcher(await makeTemporaryFolder());
});

// Another disk without the rights to mount one.
test.runIf(process.platform === "linux")("tells when the study's disk is back", async () => {
  const place = join(await makeTemporaryFolder(), "disk");
  // Linux keeps this folder in memory, as a file system of its own, so its device number differs
  // from the study's. By that number the watcher tells a disk that has gone from files that were
  // merely removed.
  const emptyPlace = await mkdtemp("/dev/shm/quillmarsh-");
  onTestFinished(() => rm(emptyPlace, { recursive: true }));
  await symlink(study, place);
  await startTreeWatcher(place);
  await rm(place);
  await symlink(emptyPlace, place);
  // The watcher looks at the disk only when it hears of a removal.
  await rm(note);
  expect(await events()).toEqual([treeChanged(place)]);
  await rm(place);
  await symlink(study, place);
  // The disk is asked for once a second, so `QUIET_MS` would be too short here.
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledWith(...treeChanged(place)), 5000);
  await events();
  await writeFile(note, "Text");
  expect(await events()).toEqual([treeChanged(place)]);
});

test("watches a study that is reached by a link, and follows no link in it", async () => {
  const link = join(await makeTemporaryFolder(), "link");
  const elsewhere = await makeTemporaryFolder();
  await symlink(study, link, "junction");
  await symlink(elsewhere, join(study, "elsewhere"), "junction");
  await startTreeWatcher(link);
  await writeFile(join(elsewhere, "new.md"), "");
  expect(await events()).toEqual([]);
  await writeFile(join(study, "new.md"), "");
  expect(await events()).toEqual([treeChanged(link)]);
  await appendFile(note, " and more");
  expect(await events()).toEqual([["study:file-content-changed", join(link, "Ruth.md")]]);
});

test("quick starts and stops end as last asked", async () => {
  const other = await makeTemporaryFolder();
  // The pauses let the next request arrive at different moments of opening and closing.
  for (const pause of [0, 1, 2, 4, 8, 16]) {
    void startTreeWatcher(study);
    await sleep(pause);
    void stopTreeWatcher();
    void startTreeWatcher(study);
    void startTreeWatcher(other);
    await sleep(pause);
  }
  await startTreeWatcher(other);
  await writeFile(join(other, "new.md"), "");
  await appendFile(note, "A watcher that was left behind would tell");
  expect(await events()).toEqual([treeChanged(other)]);

  void startTreeWatcher(study);
  // The stop comes while the start is still under way, and neither study may be heard after it.
  await stopTreeWatcher();
  await appendFile(note, "again");
  await rm(note);
  await rm(join(other, "new.md"));
  expect(await events()).toEqual([]);
});
