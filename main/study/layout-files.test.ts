/*
 * Writes and reads a study's two state files, the layout of its tabs and the manual order of its
 * folders, in a fresh folder for each test. Some tests go through the module both ways, others put
 * raw text on disk to see how damaged files are read. Missing, misshapen and cut-off files have
 * different outcomes: null, an empty value and an error.
 */
import { mkdir, readdir, readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { readFileOrder, readWorkspace, writeFileOrder, writeWorkspace } from "./layout-files";

const entry = { path: "/s/Ruth.md", cursor: 12, scrollTop: 80.5 };
/**
 * The tabs lie outside the temporary study, and it holds no Ruth.md that they could be led to, so
 * the layout comes back unchanged.
 */
const layout = {
  version: 2,
  root: {
    kind: "tabs",
    id: "pane-a",
    tabs: ["/s/Ruth.md"],
    activeTab: null,
    history: { back: [entry], forward: [] },
    pendingRestore: entry,
  },
  activeGroupId: "pane-a",
  leftSidebarOpen: false,
  rightSidebarOpen: true,
  leftSidebarPanel: "bible",
};

let study: string;

beforeEach(async () => {
  // One level below the temporary folder, so that the last test can rename the study and list what
  // lies beside it.
  study = join(await makeTemporaryFolder(), "Study");
  await mkdir(study);
});

/**
 * Goes past the checks of the writing functions, which would refuse such content.
 */
const store = async (name: string, text: string) => {
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await writeFile(join(study, ".quillmarsh", name), text);
};
const stored = (name: string) => readFile(join(study, ".quillmarsh", name), "utf-8");

test("finds nothing in a new study, and makes the files with the first write", async () => {
  expect(await readWorkspace(study)).toBeNull();
  expect(await readFileOrder(study)).toBeNull();
  // Reading alone must not create the hidden folder.
  expect(await readdir(study)).toEqual([]);

  await writeWorkspace(study, layout);
  await writeFileOrder(study, { "": ["Ruth.md"] });
  expect(await readWorkspace(study)).toEqual(layout);
  expect(await readFileOrder(study)).toEqual({ "": ["Ruth.md"] });
  expect(await stored("workspace.json")).toBe(JSON.stringify(layout, null, 2));
});

test("reads a file of the wrong shape as empty, and leaves it as it is", async () => {
  await store("workspace.json", "[]");
  await store("file-order.json", '{ "": [1] }');
  const workspace = await readWorkspace(study);
  // The pane's id is made anew each time, so the root's id is compared with the active group's id
  // from the same result.
  expect(workspace).toEqual({
    version: 2,
    root: { kind: "tabs", id: workspace?.activeGroupId, tabs: [], activeTab: null },
    activeGroupId: expect.stringMatching(/^pane-/),
    leftSidebarOpen: true,
    rightSidebarOpen: true,
    leftSidebarPanel: "topics",
  });
  expect(await readFileOrder(study)).toEqual({});
  expect([await stored("workspace.json"), await stored("file-order.json")]).toEqual([
    "[]",
    '{ "": [1] }',
  ]);
});

// Text that is no JSON is an error rather than an empty layout. The write doesn't read the old
// content first, so it succeeds.
test("fails on a file that was cut short, which the next write replaces", async () => {
  await store("workspace.json", '{ "version": 2, "ro');
  await expect(readWorkspace(study)).rejects.toThrow("JSON");
  await writeWorkspace(study, layout);
  expect(await readWorkspace(study)).toEqual(layout);
});

test("refuses what it couldn't read again", async () => {
  await expect(writeWorkspace(study, { ...layout, root: null })).rejects.toThrow(
    "invalid workspace payload",
  );
  await expect(writeFileOrder(study, { "": [1] })).rejects.toThrow("invalid file-order payload");
  // The shape is checked before the disk is touched, so not even the hidden folder appears.
  expect(await readdir(study)).toEqual([]);
});

test("keeps what was asked last, however many writes overlap", async () => {
  // The orders shrink from 50 names to one, "49.md", so a longer, earlier write that finished late
  // would show.
  const orders = Array.from({ length: 50 }, (_, i) => ({ "": Array(50 - i).fill(`${i}.md`) }));
  const writes = orders.map((order) => writeFileOrder(study, order));
  // The writes aren't awaited yet: the read joins the same file's queue behind all 50 and so finds
  // the last.
  expect(await readFileOrder(study)).toEqual(orders.at(-1));
  await Promise.all(writes);
  expect(await readFileOrder(study)).toEqual(orders.at(-1));
});

test("doesn't bring back the folder of a study that was moved away", async () => {
  await rename(study, `${study} moved`);
  // The study's folder is looked for before the write, which could otherwise create it again along
  // with the hidden one.
  await expect(writeWorkspace(study, layout)).rejects.toThrow("ENOENT");
  expect(await readdir(join(study, ".."))).toEqual(["Study moved"]);
});
