import { describe, expect, test } from "vitest";
import type { FileMeta } from "../../shared/links/records";
import type { StudyTreeNode } from "../../shared/study";
import {
  buildGraphData,
  deriveFolderPaths,
  filterGraph,
  type GraphData,
  keepEqualGraph,
  localGraphPaths,
  longestCommonPathPrefix,
  nodeMatchesAnyFolder,
} from "./graph-data";
import { matchGroupQuery, resolveGroupColor } from "./graph-groups";

function note(path: string): StudyTreeNode {
  return { kind: "file", name: path.slice(path.lastIndexOf("/") + 1), path, createdAt: 0 };
}

/** What a note says that has these links; `null` is a link that leads nowhere. */
function linksTo(...paths: (string | null)[]): FileMeta {
  const links = paths.map((resolvedPath) => ({
    sourcePath: "",
    target: "",
    alias: null,
    resolvedPath,
  }));
  return { links, tags: ["Grace"], headings: [] };
}

const A = "/s/A.md";
const B = "/s/B.markdown";
const C = "/s/C.md";
const linkIndex = {
  fileMeta: new Map([
    [A, linksTo(B, B, A, null, "/s/Board.excalidraw")],
    [B, linksTo(A)],
    ["/s/Board.excalidraw", linksTo(C)],
  ]),
};
const notes = [A, B, C].map(note);

test("draws each note, and one edge for each direction", () => {
  expect(buildGraphData(notes, linkIndex, null)).toEqual({
    nodes: [
      { id: A, name: "A", degree: 2, tags: ["Grace"] },
      { id: B, name: "B", degree: 2, tags: ["Grace"] },
      { id: C, name: "C", degree: 0, tags: [] },
    ],
    edges: [
      { source: A, target: B },
      { source: B, target: A },
    ],
  });
});

test("gives a note of several topics the first by name", () => {
  const membership = new Map([
    ["Hope", [note(A), note(B)]],
    ["Faith", [note(A)]],
  ]);
  const { nodes } = buildGraphData(notes, linkIndex, membership);
  const [faith, hope] = [0xb06a42, 0x6a8c6f];
  expect(nodes.map(({ topic, topicColor }) => [topic, topicColor])).toEqual([
    ["Faith", faith],
    ["Hope", hope],
    [undefined, undefined],
  ]);
});

test("keeps the graph from before while it says the same", () => {
  const before = buildGraphData(notes, linkIndex, null);
  expect(keepEqualGraph(before, buildGraphData(notes, linkIndex, null))).toBe(before);

  const after = buildGraphData(notes, { fileMeta: new Map([[A, linksTo(C)]]) }, null);
  expect(keepEqualGraph(before, after)).toBe(after);
});

/** A leads to B, C to A. */
const chain: GraphData = {
  nodes: ["A", "B", "C"].map((id) => ({ id, name: id, degree: 2, tags: [] })),
  edges: [
    { source: "A", target: "B" },
    { source: "C", target: "A" },
  ],
};

test.each([
  ["A", 1, "out", ["A", "B"]],
  ["A", 1, "in", ["A", "C"]],
  ["A", 1, "both", ["A", "B", "C"]],
  ["C", 1, "both", ["C", "A"]],
  ["C", 2, "both", ["C", "A", "B"]],
  ["A", 0, "both", ["A"]],
  ["D", 1, "both", []],
] as const)("reaches from %s in %i steps (%s) %j", (id, depth, direction, reached) => {
  expect(Array.from(localGraphPaths(chain, id, depth, direction))).toEqual(reached);
});

test("filters nodes with their edges, and leaves their degrees", () => {
  expect(filterGraph(chain, new Set(["A", "B"]))).toEqual({
    nodes: chain.nodes.slice(0, 2),
    edges: [{ source: "A", target: "B" }],
  });
});

test.each([
  [["/s/a/x.md", "/s/a/b/y.md", "/s/z.md"], "/s/", ["/s/a", "/s/a/b"]],
  [["C:\\s\\a\\b\\x.md", "C:\\s\\ab.md"], "C:\\s\\", ["C:\\s\\a", "C:\\s\\a\\b"]],
  [["/s/a/x.md", "verse:John 3:16"], "", ["/s", "/s/a"]],
  [["/s/a/x.md"], "/s/a/", []],
  [[], "", []],
])("finds the folders of %j", (paths, common, folders) => {
  expect(longestCommonPathPrefix(paths)).toBe(common);
  const nodes = paths.map((id) => ({ id, name: "", degree: 0, tags: [] }));
  expect(deriveFolderPaths({ nodes, edges: [] })).toEqual(folders);
});

test.each([
  ["/s/a/x.md", ["/s/b", "/s/a"], true],
  ["/s/ab/x.md", ["/s/a"], false],
  ["C:\\s\\a\\x.md", ["C:\\s\\a"], true],
  ["/s/x.md", [], true],
])("tells whether %s lies in %j", (path, folders, isInside) => {
  expect(nodeMatchesAnyFolder(path, folders)).toBe(isInside);
});

describe("a group's query", () => {
  const node = {
    id: "C:\\s\\Psalms\\Shepherd.md",
    name: "Shepherd",
    degree: 0,
    tags: ["Grace"],
    topic: "Hope",
  };

  test.each([
    ["tag:#grace", true],
    ["tag: grace ", true],
    ["tag: #grace", false],
    ["tag:gra", false],
    ["topic:HOPE", true],
    ["topic:", false],
    ["path:psalms/shep", true],
    ["file:psalms", false],
    ["file:shep", true],
    ["psalm", true],
    ["hop", true],
    ["  ", false],
  ])("%j fits: %s", (query, fits) => {
    expect(matchGroupQuery(node, query)).toBe(fits);
  });

  test("gives the colour of the first that fits", () => {
    const groups = ["tag:faith", "tag:grace", "hope"].map((query, color) => ({ query, color }));
    expect(resolveGroupColor(node, groups)).toBe(1);
    expect(resolveGroupColor(node, groups.slice(0, 1))).toBeNull();
  });
});
