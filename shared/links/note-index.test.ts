/*
 * Checks where the text of a link leads in a small study, and in which order the files of a tree
 * are listed. Each link case runs with the paths of both kinds of system: the index is built from
 * the file list, the link is resolved from its source note, and the path found is compared.
 */
import { expect, test } from "vitest";
import type { StudyTreeNode } from "../study";
import { buildIndex, flattenStudyFiles, resolveLink } from "./note-index";

/**
 * The order counts: with no namesake near the link, "a/b/Topic.md" wins as the first, and
 * "x.markdown" comes before "x.md".
 */
const FILES = [
  "a/b/Topic.md",
  "a/Topic.md",
  "c/Topic.md",
  "Notes/Psalm 23.md",
  "Notes/Ke\u0301sed.md", // its "é" in two characters, as macOS stores it
  "Plan.excalidraw",
  "Notes/Who is my neighbour.md",
  "Notes/Law Grace.md",
  "Notes/Isaiah 5.3.md",
  "Notes/Isaiah 5.3, 7.md",
  "Notes/Isaiah 5.3 Judge me.md",
  "Notes/On Isaiah 5.3.md",
  "Notes/Jesaja 5.3.md",
  "x.markdown",
  "x.md",
];

const SYSTEMS = [
  { root: "/study", place: (path: string) => `/study/${path}` },
  { root: "C:\\Study", place: (path: string) => `C:\\Study\\${path.replaceAll("/", "\\")}` },
];

function makeFile(path: string): StudyTreeNode {
  // Splits at both separators, since the paths of the second system have backslashes.
  return { kind: "file", name: path.split(/[\\/]/).at(-1) ?? "", path, createdAt: 0 };
}

// Each case has its name, the link's text, the source note and the file expected, `null` for none.
// Source notes such as "z.md" needn't be among the files. "Isaiah 5:3" leads nowhere although
// "Isaiah 5.3.md" exists, because it reads as a verse; "Jesaja 5:3" doesn't, so it finds its file.
test.each([
  ["an exact path", "Notes/Psalm 23", "z.md", "Notes/Psalm 23.md"],
  ["a path with its extension", " Notes/Psalm 23.MD ", "z.md", "Notes/Psalm 23.md"],
  ["a path typed with backslashes", "c\\Topic", "a/b/x.md", "c/Topic.md"],
  ["a name in any letter case", "psalm 23", "z.md", "Notes/Psalm 23.md"],
  ["the name alone where the path is wrong", "other/PSALM 23", "z.md", "Notes/Psalm 23.md"],
  ["a letter stored in another form", "Notes/K\u00e9sed", "z.md", "Notes/Ke\u0301sed.md"],
  ["a name in another form", "k\u00e9sed", "z.md", "Notes/Ke\u0301sed.md"],
  ["a canvas by its whole name", "plan.excalidraw", "z.md", "Plan.excalidraw"],
  ["the first of two extensions", "x", "z.md", "x.markdown"],
  ["the namesake nearest to the link", "Topic", "a/b/x.md", "a/b/Topic.md"],
  ["the namesake in the same folder", "Topic", "c/y.md", "c/Topic.md"],
  ["the first namesake from elsewhere", "Topic", "z.md", "a/b/Topic.md"],
  ["the first namesake from the root", "Topic", "", "a/b/Topic.md"],
  [
    "a title with a sign that no name holds",
    "who is my neighbour?",
    "z.md",
    "Notes/Who is my neighbour.md",
  ],
  ["a title with a slash", "Law / Grace", "z.md", "Notes/Law Grace.md"],
  [
    "a title that begins with a verse",
    "Isaiah 5:3: Judge me",
    "z.md",
    "Notes/Isaiah 5.3 Judge me.md",
  ],
  ["a title that ends with one", "On Isaiah 5:3", "z.md", "Notes/On Isaiah 5.3.md"],
  ["a title of several verses", "Isaiah 5:3, 7", "z.md", "Notes/Isaiah 5.3, 7.md"],
  ["a title that is no verse here", "Jesaja 5:3", "z.md", "Notes/Jesaja 5.3.md"],
  ["no note for a verse", "Isaiah 5:3", "z.md", null],
  ["nothing for a sign alone", "?", "z.md", null],
  ["nothing for an unknown name", "Psalm 24", "z.md", null],
  ["nothing for blanks", "  ", "z.md", null],
  ["nothing for an extension alone", ".md", "z.md", null],
])("a link leads to %s", (_name, target, source, expected) => {
  for (const { root, place } of SYSTEMS) {
    const index = buildIndex(root, FILES.map(place).map(makeFile));
    // An empty source stands for the study's root itself, not for a note in it.
    const found = resolveLink(target, source === "" ? root : place(source), index);
    // An expected `null` stays `null` instead of being made into a path.
    expect(found?.path ?? null).toBe(expected && place(expected));
  }
});

test("lists the notes of a tree where they stand", () => {
  const folder = (...children: StudyTreeNode[]): StudyTreeNode => ({
    ...makeFile("/f"),
    kind: "dir",
    children,
  });
  // "/1" lies deepest yet comes first, so the order is that of the tree and not of depth; the
  // empty folder adds nothing.
  const tree = folder(folder(folder(makeFile("/1")), makeFile("/2")), folder(), makeFile("/3"));
  expect(flattenStudyFiles(tree).map(({ path }) => path)).toEqual(["/1", "/2", "/3"]);
});
