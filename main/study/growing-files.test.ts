/*
 * Follows growing files through their life: pieces are written at byte positions into the study's
 * hidden folder, and then the file gets its place, is discarded, or is found again as left over.
 * The module remembers by path when it last heard of a file and whether that has its place, and
 * this memory lasts from test to test; a new study folder for each test keeps the paths apart.
 * Files that a test puts into the hidden folder by itself are unknown to that memory, and so look
 * like those of an earlier run. Where silence matters, the clock is faked.
 */
import { once } from "node:events";
import { mkdir, readdir, readFile, rename, rm, symlink, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { growingFileAddress } from "../../shared/study";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { createFakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { writeRecents } from "../recents/recent-studies";
import {
  discardGrowingFile,
  keepGrowingFile,
  listLeftRecordings,
  takePostedPiece,
  writeGrowingFile,
} from "./growing-files";

const NAME = "Recording 20250314093005.webm";

let studyPath: string;

beforeEach(async () => {
  studyPath = await makeTemporaryFolder();
});

/**
 * Reads `studyPath` at the time of the call, so a test that assigns another folder writes there
 * from then on. Positions count bytes, which are the same as characters in these plain texts.
 */
const write = (id: `${"audio" | "copy"}-${string}/${string}`, position: number, text: string) =>
  writeGrowingFile({ studyPath, id, position, bytes: new TextEncoder().encode(text) });

test("a piece that comes again replaces what was written of it", async () => {
  const file = { studyPath, id: `audio-a/${NAME}` as const };
  await write(file.id, 0, "In the ");
  // "In the " fills bytes 0 to 6, so the next piece belongs at 7. This one makes the file 26 bytes
  // long; the repeated one cuts it back to 7 and leaves 16. A piece at 30 would then leave a gap,
  // and is refused.
  await write(file.id, 7, "beginning, and more");
  await write(file.id, 7, "beginning");
  await expect(write(file.id, 30, "was")).rejects.toThrow("A part of this file is missing");

  await mkdir(join(studyPath, "recordings"));
  await writeFile(join(studyPath, "recordings", NAME), "another");
  const relPath = `recordings/${NAME}`;
  // Neither call is awaited yet, so the second comes while the first is under way. Both have to
  // share one promise, or the file would be moved twice.
  const kept = [keepGrowingFile({ ...file, relPath }), keepGrowingFile({ ...file, relPath })];
  const placed = "recordings/Recording 20250314093005 1.webm";
  expect(await Promise.all(kept)).toEqual([{ relPath: placed }, { relPath: placed }]);
  expect(await readFile(join(studyPath, placed), "utf8")).toBe("In the beginning");
  expect(await readFile(join(studyPath, relPath), "utf8")).toBe("another");
  // The folders "audio-a" and "growing" go once they are empty; the hidden folder itself stays.
  expect(await readdir(join(studyPath, ".quillmarsh"))).toEqual([]);
  // Position 0 would otherwise create the file anew in the hidden folder, after the recording has
  // been placed.
  await expect(write(file.id, 0, "late")).rejects.toThrow("has its place already");
});

test("a recording goes on in its study when that gets another name", async () => {
  const userData = await makeTemporaryFolder();
  setAppFolders({ userData, documents: userData, resources: userData });
  const [parent, renamed] = [studyPath, join(studyPath, "Ruth")];
  studyPath = join(parent, "Study");
  await mkdir(studyPath);
  await writeRecents([{ path: studyPath, name: "Study", lastOpenedAt: Date.now() + 1000 }]);
  const id = `audio-a/${NAME}` as const;
  await write(id, 0, "In the ");
  await rename(studyPath, renamed);
  await write(id, 7, "begin");
  // Now the old path exists again, without the recording. For a position above 0 the file is
  // looked for and not the study's folder, so the piece still goes to "Ruth". It belongs at 12,
  // after the 7 and 5 bytes before it.
  await mkdir(studyPath); // for a note that was saved again
  await write(id, 12, "ning");
  const { relPath } = await keepGrowingFile({ studyPath, id, relPath: NAME });
  expect(await readFile(join(renamed, relPath), "utf8")).toBe("In the beginning");

  for (const folder of [renamed, studyPath]) await rm(folder, { recursive: true });
  // A first piece makes the folders that it needs. Without the look at the study's folder
  // beforehand, it would bring back an empty study under the old name, and `parent` would not be
  // empty.
  await expect(write(`audio-b/${NAME}`, 0, "was")).rejects.toThrow("has moved or can't be reached");
  expect(await readdir(parent)).toEqual([]);
});

test("takes nothing for a recording that a link in the study leads to", async () => {
  const letters = join(await makeTemporaryFolder(), "Letters/audio/copy");
  await mkdir(letters, { recursive: true });
  await writeFile(join(letters, "Naomi.txt"), "Call me Mara");
  await mkdir(join(studyPath, ".quillmarsh"));
  // "growing" leads to "Letters/audio", so "copy/Naomi.txt" has the form of a recording's id. The
  // link itself is removed, and what it leads to stays. The type "junction" counts only on
  // Windows, where such a link needs no special rights.
  await symlink(join(letters, ".."), join(studyPath, ".quillmarsh/growing"), "junction");
  expect(await listLeftRecordings(studyPath)).toEqual([]);
  expect(await readdir(letters)).toEqual(["Naomi.txt"]);

  const id = `audio-a/${NAME}` as const;
  // With the link gone, the first piece makes a real folder in its place.
  await write(id, 0, "In the beginning");
  expect(await listLeftRecordings(studyPath)).toEqual([{ id, isGrowing: true }]);
});

test("takes the pieces that the page posts, and says why it refuses one", async () => {
  // Port 0 lets the system choose a free one, which is read from the server below.
  const server = createServer(takePostedPiece).listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  // The name goes through a query string, where a bare "&" would end the value and a "+" would be
  // read as a space.
  const ref = { studyPath, id: "copy-a/Ruth & Boas + 1.mp4" } as const;
  const post = async (position: number, body: string) => {
    const address = `http://127.0.0.1:${port}${growingFileAddress(ref, position)}`;
    return (await fetch(address, { method: "POST", body })).text();
  };
  expect([await post(0, "In the "), await post(7, "beginning")]).toEqual(["", ""]);
  // The reason comes as the body of the answer, and an empty body means that the piece was
  // written.
  expect(await post(30, "was")).toBe("A part of this file is missing");
  server.close();
  const { relPath } = await keepGrowingFile({ ...ref, relPath: "a/Ruth.mp4" });
  expect(await readFile(join(studyPath, relPath), "utf8")).toBe("In the beginning");
});

test("what is discarded goes to the trash, whether it has its place or not", async () => {
  const desktop = createFakeDesktop();
  setDesktop(desktop);
  for (const way of ["audio-b", "audio-c"] as const) await write(`${way}/${NAME}`, 0, "words");
  // Only "audio-c" gets its place. Its discarding must then find "Words.webm", though it is still
  // asked for by the old id.
  await keepGrowingFile({ studyPath, id: `audio-c/${NAME}`, relPath: "Words.webm" });
  for (const way of ["audio-b", "audio-c"] as const) {
    await discardGrowingFile({ studyPath, id: `${way}/${NAME}` });
  }
  expect(desktop.trashed).toEqual([
    join(studyPath, ".quillmarsh/growing/audio-b", NAME),
    join(studyPath, "Words.webm"),
  ]);
});

test("tells what an earlier run has left, and removes the rest of copies", async () => {
  const folder = join(studyPath, ".quillmarsh/growing");
  // Nothing has been heard of these three in this run, so none counts as growing. The recording
  // with words is told of; the empty one and the copy are removed.
  for (const [way, text] of Object.entries({ "audio-d": "words", "video-e": "", "copy-f": "x" })) {
    await mkdir(join(folder, way), { recursive: true });
    await writeFile(join(folder, way, NAME), text);
  }
  await write(`audio-g/${NAME}`, 0, "still recording");
  expect(await listLeftRecordings(studyPath)).toEqual([
    { id: `audio-d/${NAME}`, isGrowing: false },
    { id: `audio-g/${NAME}`, isGrowing: true },
  ]);
  expect((await readdir(folder)).sort()).toEqual(["audio-d", "audio-g"]);

  // Twenty seconds on is past the ten seconds of silence, so "audio-g" no longer counts as
  // growing. It is still listed, since a recording with something in it is never removed for its
  // silence.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 20_000 });
  const left = await listLeftRecordings(studyPath);
  vi.useRealTimers();
  expect(left.map(({ isGrowing }) => isGrowing)).toEqual([false, false]);
});

test("removes a copy when nobody has gone on with it for ten seconds", async () => {
  // Faked before the write, so that the time when the copy was last heard of and the timer of the
  // next look go by the same clock.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"] });
  await write(`copy-h/${NAME}`, 0, "half of a film");
  const folder = join(studyPath, ".quillmarsh/growing");
  await listLeftRecordings(studyPath);
  expect(await readdir(folder)).toEqual(["copy-h"]);
  // The look above has set a timer for ten seconds. When it fires, the silence is exactly 10,000
  // ms, which is no longer below the limit, so the copy goes. The removal is real work on the
  // disk, hence the waiting.
  vi.advanceTimersByTime(10_000);
  await vi.waitFor(async () => expect(await readdir(folder)).toEqual([]));
  vi.useRealTimers();
});

test.each([
  [{ id: "audio-a/../../x.webm" }, "id must name"],
  [{ id: "/etc/x" }, "id must name"],
  [{ id: "x.webm" }, "id must name"],
  [{ relPath: "/outside.webm" }, "relPath must be relative"],
  [{ relPath: "../outside.webm" }, "relPath must be relative"],
])("refuses to keep %j", async (wrong, message) => {
  // Each case spoils one field of a good request. No file has been written, but the form of the id
  // and of the place is checked before anything is moved, so that is the error to expect.
  const request = { studyPath, id: `audio-a/${NAME}`, relPath: "a.webm", ...wrong };
  await expect(keepGrowingFile(request as Parameters<typeof keepGrowingFile>[0])).rejects.toThrow(
    message,
  );
});
