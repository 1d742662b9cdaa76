/*
 * Checks restoring a snapshot and saving one as a new note, on a real study in a temporary folder.
 * Each test starts with one snapshot, "first draft", and a note that now says "spoilt", so a
 * restore has something to bring back and something to keep. Snapshots are partly taken in the
 * background, so tests that look for those of a save wait for `snapshotsSettled` first. The later
 * tests follow snapshots through renames and into a study within a study.
 */
import { EventEmitter } from "node:events";
import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { WebSocket } from "ws";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { connectPage } from "../frame/windows";
import { announceForeignChange } from "../notes/content-changes";
import { renameFile, writeFile as saveNote } from "../study/note-files";
import { getSnapshotImpl, listFilesWithSnapshotsImpl, listForFileImpl } from "./browsing";
import { restoreImpl, saveAsNewImpl } from "./restoring";
import { followRenamedStudy, snapshotsSettled, takeSnapshot } from "./snapshots";

const NOTE = "Sermons/Ruth.md";

let study: string;
let note: string;
/** Of the snapshot "first draft", which is no longer the note's text. */
let ts: string;

beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: join(folder, "user data"), documents: folder, resources: folder });
  study = join(folder, "Study");
  note = join(study, NOTE);
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await mkdir(dirname(note));
  await takeSnapshot(study, NOTE, "first draft");
  ts = (await listForFileImpl(study, NOTE))[0]?.ts ?? "";
  // Written directly, not through the program's own saving, so no snapshot holds this text yet.
  await writeFile(note, "spoilt");
});

/**
 * Turned round to have the oldest first. The texts here are short and on one line, so each preview
 * is the whole text.
 */
const snapshots = async () =>
  (await listForFileImpl(study, NOTE)).map(({ preview }) => preview).reverse();

/** The notes that a window is told to read again, in their order. */
function watchAnnouncements(): string[] {
  const announced: string[] = [];
  const send = (frame: string) => {
    const [, path] = /"study:file-content-changed","payload":\["([^"]+)"\]/.exec(frame) ?? [];
    // The path is cut out of the frame while still escaped as JSON, so it is parsed as a string of
    // its own. Otherwise a backslash in it would stay doubled.
    if (path !== undefined) announced.push(JSON.parse(`"${path}"`));
  };
  // An emitter with a `send` method is all of a socket that this test provides; the frames go to
  // the function above.
  connectPage(Object.assign(new EventEmitter(), { send }) as unknown as WebSocket, "");
  return announced;
}

test("keeps the text that a restore replaces, so that it can be undone, and tells the windows", async () => {
  const announced = watchAnnouncements();
  expect(await restoreImpl(study, NOTE, ts)).toEqual({ ok: true });
  expect(await readFile(note, "utf-8")).toBe("first draft");
  expect(await snapshots()).toEqual(["first draft", "spoilt"]);

  const [latest] = await listForFileImpl(study, NOTE);
  // The latest snapshot is the replaced "spoilt", so restoring it undoes the first restore. That
  // in turn keeps "first draft" once more, as a third snapshot.
  await restoreImpl(study, NOTE, latest?.ts ?? "");
  expect(await readFile(note, "utf-8")).toBe("spoilt");
  expect(await snapshots()).toEqual(["first draft", "spoilt", "first draft"]);

  await announceForeignChange(note); // as the study's watcher sees it too
  // One announcement for each of the two restores. The watcher's report about the text that was
  // just restored adds no third.
  expect(announced).toEqual([note, note]);
});

test("loses neither of two texts when a save meets a restore", async () => {
  // The three are started in this order, none waiting for the one before. The restore has to find
  // and keep the first save, and the second save has to land on top of the restored text.
  await Promise.all([
    saveNote(note, "saved just before"),
    restoreImpl(study, NOTE, ts),
    saveNote(note, "saved just after"),
  ]);
  await snapshotsSettled();
  expect(await readFile(note, "utf-8")).toBe("saved just after");
  expect(await snapshots()).toEqual(["first draft", "saved just before"]);
});

test("leaves a note its byte-order mark", async () => {
  // The snapshot's text has no mark, so the one in the result can only come from the file that is
  // replaced.
  await writeFile(note, "\uFEFFspoilt");
  await restoreImpl(study, NOTE, ts);
  expect(await readFile(note, "utf-8")).toBe("\uFEFFfirst draft");
});

test("brings back a note that was deleted with its folder", async () => {
  // There is no text to keep first, and the folder has to be made again before the note can be
  // written.
  await rm(dirname(note), { recursive: true });
  expect(await restoreImpl(study, NOTE, ts)).toEqual({ ok: true });
  expect(await readFile(note, "utf-8")).toBe("first draft");
});

test("replaces no text that it couldn't keep", async () => {
  // In Latin-1, é is the single byte E9. In UTF-8 that byte begins a sequence of three, and the
  // `j` after it can't continue one, so the file can't be read as text without loss.
  const latin1 = Buffer.from("déjà vu", "latin1");
  await writeFile(note, latin1);
  expect(await restoreImpl(study, NOTE, ts)).toEqual({
    ok: false,
    error: expect.stringContaining("not UTF-8"),
  });
  expect(await readFile(note)).toEqual(latin1);
});

test.each([
  ["a path that leads out of the study", ["../Ruth.md"], "relativePath escapes vault root"],
  ["an absolute path", ["/Ruth.md"], "relativePath escapes vault root"],
  ["a note without snapshots", ["Acts.md"], "snapshot not found"],
  ["a time without a snapshot", [NOTE, "2020-01-01T00:00:00.000Z"], "snapshot not found"],
  ["arguments that are no texts", [NOTE, 5], "invalid arguments"],
])("answers with an error for %s", async (_name, [path, time = ts], error) => {
  // The cast lets the number 5 through, as a value from a window could be of any type. `ts` is a
  // default of the parameter because it has no value yet when the table is built.
  const args = [study, path, time] as [string, string, string];
  expect(await restoreImpl(...args)).toEqual({ ok: false, error });
  expect(await saveAsNewImpl(...args, "New")).toEqual({ ok: false, error });
  expect(await readFile(note, "utf-8")).toBe("spoilt");
  expect(await readdir(dirname(note))).toEqual(["Ruth.md"]);
});

// The note `Ruth.md` exists, so a second one gets a number. An ending that was typed is kept as it
// is, and separators, outer spaces and leading dots are dropped, which leaves `abc` of the fourth
// name.
test.each([
  ["Ruth, recovered", "Ruth, recovered.md"],
  ["Ruth", "Ruth 1.md"],
  ["Naomi.MD", "Naomi.MD"],
  [" ../a/b\\c ", "abc.md"],
  [".hidden", "hidden.md"],
])("saves a snapshot as the new note %j", async (typed, name) => {
  const path = join(dirname(note), name);
  expect(await saveAsNewImpl(study, NOTE, ts, typed)).toEqual({ ok: true, path });
  expect(await readFile(path, "utf-8")).toBe("first draft");
  expect(await readFile(note, "utf-8")).toBe("spoilt");

  // The new note gets a snapshot of its own, taken in the background. It is the latest in the
  // study, so it comes first.
  await snapshotsSettled();
  const [latest] = await listFilesWithSnapshotsImpl(study);
  expect(latest).toMatchObject({ relativePath: `Sermons/${name}`, snapshotCount: 1 });
  expect(await getSnapshotImpl(study, `Sermons/${name}`, latest?.latestTs ?? "")).toBe(
    "first draft",
  );
});

test("snapshots go with a note, a folder and a study that get other names", async () => {
  await renameFile(note, "Naomi");
  await renameFile(dirname(note), "Talks");
  const renamed = join(dirname(study), "Renamed");
  // Renamed in the file system alone, as another program would do it, so the snapshots must be
  // told to follow. For the note and its folder, `renameFile` sees to that.
  await rename(study, renamed);
  await followRenamedStudy(study, renamed);
  expect(await listForFileImpl(renamed, "Talks/Naomi.md")).toMatchObject([
    { ts, preview: "first draft" },
  ]);
  // The snapshots have moved, not been copied: nothing is left under the old path.
  expect(await listFilesWithSnapshotsImpl(study)).toEqual([]);
});

test("finds the snapshots of a note in a folder that was a study of its own", async () => {
  // This makes `Sermons` the nearest study of the note. New snapshots go there, and a lookup from
  // the outer study finds them, but no longer "first draft", which was kept for the outer one.
  await mkdir(join(dirname(note), ".quillmarsh"));
  await saveNote(note, "written since");
  await snapshotsSettled();
  expect(await snapshots()).toEqual(["spoilt", "written since"]);
  const [, replaced] = await listForFileImpl(study, NOTE);
  expect(await restoreImpl(study, NOTE, replaced?.ts ?? "")).toEqual({ ok: true });
  expect(await readFile(note, "utf-8")).toBe("spoilt");
});

test("saves a snapshot of a canvas as a canvas", async () => {
  // Only a snapshot is taken and no file is written, so the name is still free and needs no
  // number.
  await takeSnapshot(study, "Map.excalidraw", "{}");
  const [snapshot] = await listForFileImpl(study, "Map.excalidraw");
  const saved = await saveAsNewImpl(study, "Map.excalidraw", snapshot?.ts ?? "", "Map");
  expect(saved).toEqual({ ok: true, path: join(study, "Map.excalidraw") });
});

test("saves no new note without a name, or when every name is taken", async () => {
  expect(await saveAsNewImpl(study, NOTE, ts, " ./ ")).toEqual({
    ok: false,
    error: "newName is required",
  });
  // `Boaz.md` and `Boaz 1.md` to `Boaz 999.md`: with these 1000 names taken, the search for a free
  // one gives up with an error instead of overwriting a note.
  const names = Array.from({ length: 1000 }, (_, i) => (i === 0 ? "Boaz.md" : `Boaz ${i}.md`));
  await Promise.all(names.map((name) => writeFile(join(dirname(note), name), "")));
  expect(await saveAsNewImpl(study, NOTE, ts, "Boaz")).toEqual({
    ok: false,
    error: "Could not find an available filename",
  });
});
