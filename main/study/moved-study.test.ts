/*
 * Saves layouts whose paths were made elsewhere, or are spelled otherwise than on disk, and reads
 * them back. The study's real files decide the outcome: a path is moved into the study only when
 * something in it matches the path's end.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join, sep as ownSeparator } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { readWorkspace, writeWorkspace } from "./layout-files";

let study: string;

beforeEach(async () => {
  study = await makeTemporaryFolder();
  await mkdir(join(study, "Sermons"));
  // A bare percent sign is no valid escape, so this name would break if the path of a note's tab
  // were decoded like a folder's.
  for (const path of ["Ruth.md", "Sermons/100%.md"]) await writeFile(join(study, path), "");
});

/** A layout whose tabs lead into the study as it lay at `root`, its paths parted by `sep`. */
function layoutAt(root: string, sep: string) {
  const [ruth, sermon] = [`${root}${sep}Ruth.md`, `${root}${sep}Sermons${sep}100%.md`];
  // Taken alone this path misleads: the study has a Ruth.md at its top, which suggests
  // /home/ann/Study/Sermons as the former root. The other tabs yield /home/ann/Study, and the
  // shortest root wins.
  const gone = `${root}${sep}Sermons${sep}Ruth.md`;
  const folder = `folder://${encodeURIComponent(`${root}${sep}Sermons`)}`;
  // The last two tabs must come back untouched: one is no path at all, the other can't be decoded.
  const group = {
    kind: "tabs",
    id: "pane-a",
    tabs: [gone, ruth, sermon, folder, "bible://John/3", "folder://%zz"],
    activeTab: sermon,
    pinned: [ruth],
    history: { back: [{ path: ruth, cursor: 12 }], forward: [{ path: folder }] },
    pendingRestore: { path: sermon, scrollTop: 80.5 },
  };
  return {
    version: 2,
    root: group,
    activeGroupId: "pane-a",
    leftSidebarOpen: false,
    rightSidebarOpen: true,
    leftSidebarPanel: "topics",
  };
}

test.each([
  ["from a folder of another name", "/home/ann/Study", "/"],
  ["from another system", "C:\\Users\\Ann\\Study", "\\"],
])("a study that came %s opens its own notes", async (_name, formerRoot, sep) => {
  await writeWorkspace(study, layoutAt(formerRoot, sep));
  expect(await readWorkspace(study)).toEqual(layoutAt(study, ownSeparator));
});

test("a note from a Mac has one tab, under the name that its folder lists", async () => {
  // The same visible name, once with É as one character and once as E with a combining accent.
  // Only the second is on disk, so both tabs get that name and the double falls away.
  const [whole, inPieces] = ["\u00c9lie.md", "E\u0301lie.md"].map((name) => join(study, name));
  await writeFile(`${inPieces}`, "");
  const root = { kind: "tabs", id: "pane-a", tabs: [whole, inPieces], activeTab: whole };
  await writeWorkspace(study, { ...layoutAt(study, ownSeparator), root });
  const layout = await readWorkspace(study);
  expect(layout?.root).toEqual({ ...root, tabs: [inPieces], activeTab: inPieces });
});

test("a tab that leads to nothing like the study's notes stays as it is", async () => {
  // The only folder above this path is the root, and the study has no a.md, so no former root is
  // found.
  const root = { kind: "tabs", id: "pane-a", tabs: ["/a.md"], activeTab: "/a.md" };
  const layout = { ...layoutAt(study, ownSeparator), root };
  await writeWorkspace(study, layout);
  expect(await readWorkspace(study)).toEqual(layout);
});
