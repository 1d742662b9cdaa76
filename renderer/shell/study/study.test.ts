import { beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../shared/bridge-contract";
import type { PersistedWorkspace, RecentStudy, StudyTreeNode } from "../../../shared/study";
import { emptyTabGroup } from "../../../shared/workspace";
import { OpenNotes } from "../../notes/open-notes";
import { walkGroups } from "../../workspace/tree";
import { Workspace } from "../../workspace/workspace";
import { Recents } from "./recents";
import { Study } from "./study";

/** A back end whose answers to `listFiles` the test gives one by one. */
function setUp() {
  const listings = new Map<string, (answer: StudyTreeNode | Error) => void>();
  const written: [path: string, tabs: string[]][] = [];
  const stored: RecentStudy[][] = [];
  const layouts = new Map<string, PersistedWorkspace>();
  let tellTreeChanged: (path: string) => void = () => {};
  const backEnd = {
    listFiles: (path: string) =>
      new Promise((resolve, reject) =>
        listings.set(path, (answer) => (answer instanceof Error ? reject : resolve)(answer)),
      ),
    readWorkspace: async (path: string) => layouts.get(path) ?? null,
    writeWorkspace: async (path: string, { root }: PersistedWorkspace) => {
      written.push([path, walkGroups(root).flatMap(({ tabs }) => tabs)]);
    },
    readFile: async (path: string) => `text of ${path}`,
    lookAtFile: async (path: string) => ({ found: `text of ${path}`, isOwn: true }),
    listCanvases: async () => [],
    allowAttachmentRoot: async () => {},
    watch: async () => {},
    unwatch: vi.fn(async () => {}),
    onTreeChanged: (handler: (path: string) => void) => {
      tellTreeChanged = handler;
      return () => {};
    },
  } as unknown as Api["study"];
  const workspace = new Workspace();
  const notes = new OpenNotes(backEnd, workspace);
  const storage = { getItem: () => null, removeItem() {} } as unknown as Storage;
  const recents = new Recents(
    { read: async () => [], write: async (list) => void stored.push(list) },
    storage,
  );
  const library = { migrateFolders: async () => ({ renamed: [] }) };
  const study = new Study({ backEnd, library, workspace, notes, recents });

  /** Answers the listing that waits. */
  async function answer(path: string, outcome: Error | string[] = []): Promise<void> {
    await vi.waitFor(() => expect(listings.has(path)).toBe(true));
    const children = outcome instanceof Error ? [] : outcome.map((name) => file(path, name));
    listings.get(path)?.(
      outcome instanceof Error
        ? outcome
        : { kind: "dir", name: path, path, createdAt: 0, children },
    );
    listings.delete(path);
  }
  return {
    study,
    workspace,
    written,
    stored,
    layouts,
    answer,
    backEnd,
    changeTree: (path: string) => tellTreeChanged(path),
  };
}

const file = (folder: string, name: string): StudyTreeNode => ({
  kind: "file",
  name,
  path: `${folder}/${name}`,
  createdAt: 0,
});

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});

test("opens a study as it was left, and reads the note in every pane", async () => {
  const { study, workspace, layouts, answer } = setUp();
  const pane = (path: string) => ({ ...emptyTabGroup(), tabs: [path], activeTab: path });
  const left = pane("/a/1.md");
  layouts.set("/a", {
    version: 2,
    root: {
      kind: "split",
      id: "s",
      direction: "horizontal",
      children: [left, pane("/a/2.md")],
      sizes: [0.5, 0.5],
    },
    activeGroupId: left.id,
    leftSidebarOpen: true,
    rightSidebarOpen: false,
  });
  const opening = study.loadStudy("/a");
  await answer("/a");
  expect(await opening).toBe(true);
  await vi.waitFor(() => {
    const { contents } = workspace.getState();
    expect(Array.from(contents.values(), ({ content }) => content)).toEqual([
      "text of /a/1.md",
      "text of /a/2.md",
    ]);
  });
});

test("of two studies opened quickly the later one counts", async () => {
  const { study, answer, stored } = setUp();
  const first = study.loadStudy("/slow");
  const second = study.loadStudy("/quick");
  await answer("/quick");
  await answer("/slow");
  expect([await first, await second]).toEqual([false, true]);
  expect(study.getState().root?.path).toBe("/quick");
  await vi.waitFor(() => expect(stored.at(-1)?.map(({ path }) => path)).toEqual(["/quick"]));
});

test("a listing that comes after closing brings no study back", async () => {
  const { study, answer } = setUp();
  const opening = study.loadStudy("/a");
  await study.handleCloseStudy();
  await answer("/a");
  expect(await opening).toBe(false);
  expect(study.getState().root).toBeNull();
});

test.each([
  ["ENOENT: no such file or directory, scandir '/Ann's'", "“/Ann's” is no longer there."],
  ["EACCES: permission denied, scandir '/a/b'", "You have no permission to read “/a/b”."],
  ["EIO: i/o error, scandir '/a'", "The disk can’t be reached"],
])("a folder that can't be read leaves the recents and says why: %s", async (failure, error) => {
  const { study, answer, stored } = setUp();
  const opening = study.loadStudy("/gone");
  await answer("/gone", new Error(failure));
  expect(await opening).toBe(false);
  expect(study.getState()).toMatchObject({ root: null, error });
  await vi.waitFor(() => expect(stored).toEqual([[]]));
});

test("writes the last arrangement of a study when another opens over it", async () => {
  const { study, workspace, written, answer, backEnd } = setUp();
  const first = study.loadStudy("/a");
  await answer("/a");
  await first;
  workspace.dispatch({ type: "OPEN_TAB", path: "/a/1.md" });
  const second = study.loadStudy("/b");
  await answer("/b");
  await second;
  expect(written).toEqual([["/a", ["/a/1.md"]]]);
  expect(backEnd.unwatch).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(written.at(-1)).toEqual(["/b", []]));
});

test("follows the folder, and only the newest listing counts", async () => {
  const { study, answer, changeTree } = setUp();
  const opening = study.loadStudy("/a");
  await answer("/a");
  await opening;
  study.followChanges();
  changeTree("/elsewhere");
  changeTree("/a");
  await answer("/a", ["1.md"]);
  await vi.waitFor(() => expect(study.getState().root?.children).toHaveLength(1));
});

test("takes in what changed before the folder was watched, and nothing that says the same", async () => {
  const { study, answer, changeTree } = setUp();
  study.followChanges();
  const opening = study.loadStudy("/a");
  await answer("/a", ["1.md"]);
  await opening;
  await answer("/a", ["1.md", "2.md"]);
  await vi.waitFor(() => expect(study.getState().root?.children).toHaveLength(2));

  const { root } = study.getState();
  changeTree("/a");
  await answer("/a", ["1.md", "2.md"]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(study.getState().root).toBe(root);
});

test("says so when a study's disk doesn't answer, and lets others be opened from outside", async () => {
  vi.useFakeTimers();
  const { study, answer } = setUp();
  const opening = study.loadStudy("/shares/a");
  const settled = vi.fn();
  void study.settled().then(settled);
  await vi.advanceTimersByTimeAsync(3000);
  expect(study.getState().error).toBe("“a” takes long to open. Its disk may be away.");
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(7000);
  expect(settled).toHaveBeenCalled();
  vi.useRealTimers();
  await answer("/shares/a");
  expect(await opening).toBe(true);
  expect(study.getState().error).toBeNull();
});
