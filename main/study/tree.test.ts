/*
 * Checks the listings of a study's notes and canvases, and the walks through its files, on real
 * temporary folders. A test fills the fresh `study` with empty files and compares the names or
 * paths that come back. For a disk that refuses or keeps silent it sets `oddDisk`, which the
 * replaced file functions obey. That object is shared, so a locked folder must be released before
 * the next test.
 */
import { mkdir, rename, rm, symlink, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { beforeEach, expect, test, vi } from "vitest";
import type { StudyTreeNode } from "../../shared/study";
import { oddDisk } from "../../test/harness/odd-disk";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { collectFiles, walkMarkdownFiles } from "../notes/walk";
import { readWorkspace } from "./layout-files";
import { listCanvases, listFiles } from "./tree";

vi.mock("node:fs/promises", async (load) => {
  const { actLikeOddDisk } = await import("../../test/harness/odd-disk");
  return actLikeOddDisk(await load());
});

let study: string;

beforeEach(async () => {
  study = await makeTemporaryFolder();
});

async function addFiles(...paths: string[]): Promise<void> {
  for (const path of paths) {
    await mkdir(dirname(join(study, path)), { recursive: true });
    await writeFile(join(study, path), "");
  }
}

/** The tree as its names, folders with their content. */
function outline({ name, children }: StudyTreeNode): unknown {
  // An empty folder has an empty list, which counts as true, so it stays apart from a note.
  return children ? { [name]: children.map(outline) } : name;
}

test("lists folders and notes in a reader's order, and nothing else", async () => {
  await addFiles("b.markdown", "A.MD", "c.md", "c.txt", "map.png", ".draft.md", "Map.excalidraw");
  await addFiles(".quillmarsh/x.md", "node_modules/y/README.md", "zeta/Deep/Élan.md");
  // By code points `Élan` would come after `fin`; the expected order puts it with the letter E.
  await addFiles("zeta/Deep/fin.md", "zeta/Deep/Eden.md");
  await mkdir(join(study, "Notes"));
  await symlink(join(study, "zeta"), join(study, "link"), "junction");
  await symlink(join(study, "c.md"), join(study, "link.md"), "junction");

  const tree = await listFiles(`${study}/`);
  expect(tree.path).toBe(`${study}/`);
  expect(tree.children?.map(outline)).toEqual([
    { Notes: [] },
    { zeta: [{ Deep: ["Eden.md", "Élan.md", "fin.md"] }] },
    "A.MD",
    "b.markdown",
    "c.md",
  ]);
  const note = tree.children?.at(-1);
  expect(note?.path).toBe(join(study, "c.md"));
  expect(Math.abs((note?.createdAt ?? 0) - Date.now())).toBeLessThan(60_000);
  expect((await walkMarkdownFiles(study)).sort()).toEqual(
    ["A.MD", "b.markdown", "c.md", "zeta/Deep/Eden.md", "zeta/Deep/fin.md", "zeta/Deep/Élan.md"]
      .map((path) => join(study, path))
      .sort(),
  );
});

test("leaves out what vanishes during the listing, but fails without the study itself", async () => {
  const leaving = Array.from({ length: 200 }, (_, i) => [`${i}`, `${i}.md`]).flat();
  await addFiles(
    "Stays/a.md",
    ...leaving.map((name) => (name.endsWith("d") ? name : `${name}/a.md`)),
  );
  // Not awaited, so that the listings below run while the 400 entries vanish.
  const removals = leaving.map((name) => rm(join(study, name), { recursive: true }));
  let areRemoved = false;
  void Promise.all(removals).then(() => {
    areRemoved = true;
  });
  while (!areRemoved) {
    const tree = await listFiles(study);
    expect(tree.children?.map(outline)).toContainEqual({ Stays: ["a.md"] });
    // An entry that goes while the listing is under way must be missing altogether, not listed
    // with a time of 0.
    expect(tree.children?.filter(({ createdAt }) => createdAt === 0)).toEqual([]);
  }

  await rename(study, `${study} elsewhere`);
  await expect(listFiles(study)).rejects.toThrow("ENOENT");
  // The walk takes a missing root for an empty one, where the listing fails.
  expect(await walkMarkdownFiles(study)).toEqual([]);
  await rename(`${study} elsewhere`, study);
});

test("leaves out a folder that nobody may read, as the root of a disk has one", async () => {
  await addFiles("lost+found/a.md", "Sermons/Ruth.md");
  oddDisk.lockedFolder = join(study, "lost+found");
  const tree = await listFiles(study);
  expect(tree.children?.map(outline)).toEqual([{ Sermons: ["Ruth.md"] }]);
  // Within the study a locked folder is passed over, but at its root the same refusal is an error.
  oddDisk.lockedFolder = study;
  await expect(listFiles(study)).rejects.toThrow("EACCES");
  oddDisk.lockedFolder = "";
});

test("asks a disk that doesn't answer once, however often its study is opened", async () => {
  await addFiles("Ruth.md");
  let answer = () => {};
  const end = new Promise<void>((resolve) => {
    answer = resolve;
  });
  let questionCount = 0;
  oddDisk.silence = {
    folder: study,
    // A getter, so that a question is counted when its answer is asked for.
    get end() {
      questionCount++;
      return end;
    },
  };
  const openings = [1, 2].map(() => Promise.all([listFiles(study), readWorkspace(study)]));
  await setTimeout(50);
  // Two openings with two readers each make four callers, and one question serves them all.
  expect(questionCount).toBe(1);
  answer();
  const [[tree] = []] = await Promise.all(openings);
  expect(tree?.children?.map(outline)).toEqual(["Ruth.md"]);
});

test("walks with the names that the caller wants", async () => {
  await addFiles("Sermons/Ruth.MD", "Sermons/.trash/old.md", "Sermons/noext");
  // The caller's rule replaces the usual one, so `.trash` is walked although the listing of notes
  // skips hidden names.
  const found = await collectFiles(study, () => true, { isIgnored: (name) => name === "noext" });
  // The extension is in lower case, while the name keeps its own.
  expect(found.sort((a, b) => (a.rel < b.rel ? -1 : 1))).toEqual([
    {
      abs: join(study, "Sermons/.trash/old.md"),
      rel: "Sermons/.trash/old.md",
      name: "old.md",
      ext: ".md",
    },
    { abs: join(study, "Sermons/Ruth.MD"), rel: "Sermons/Ruth.MD", name: "Ruth.MD", ext: ".md" },
  ]);
});

test("lists canvases by name, whatever their folder and letter case", async () => {
  const wanted = [
    "z/Alpha 9.excalidraw",
    "Alpha 10.excalidraw",
    "beta.EXCALIDRAW",
    "a/C.excalidraw",
  ];
  // `Alpha 9` comes before `Alpha 10` because digits are compared as numbers, and the folder
  // counts for nothing: `z/` is first and `a/` last. Adding the files in reverse keeps the order
  // of creation from giving the right result by accident.
  await addFiles(...wanted.toReversed(), ".b/c.excalidraw");
  const canvases = await listCanvases(study);
  expect(canvases.map(({ kind, path }) => [kind, path])).toEqual(
    wanted.map((path) => ["file", join(study, path)]),
  );
});
