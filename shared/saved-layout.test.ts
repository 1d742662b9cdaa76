/*
 * Checks what a stored layout or file order must look like, and how a valid layout is made
 * current. The constants below are valid building blocks, and most cases spread one of them and
 * change a single member, so that a refusal can be traced to that member. Validation comes before
 * normalizing in use, which is why the normalizing cases start from layouts that the check
 * accepts.
 */
import { expect, test } from "vitest";
import { isFileOrder, isPersistedWorkspace, normalizePersistedWorkspace } from "./saved-layout";

const group = { kind: "tabs", id: "pane-a", tabs: ["/s/Ruth.md"], activeTab: "/s/Ruth.md" };
const empty = { kind: "tabs", id: "pane-b", tabs: [], activeTab: null };
/**
 * The second child has an empty `pinned` list and the first has none, so both forms of that
 * optional member are covered.
 */
const split = {
  kind: "split",
  id: "pane-c",
  direction: "horizontal",
  children: [group, { ...empty, pinned: [] }],
  sizes: [0.25, 0.75],
};
const layout = {
  version: 2,
  root: group,
  activeGroupId: "pane-a",
  leftSidebarOpen: true,
  rightSidebarOpen: false,
  leftSidebarPanel: "search",
};
/**
 * It names no sidebar panel, so the migration has to fill in "topics".
 */
const oldLayout = {
  version: 1,
  tabs: ["a", "b"],
  activeTab: "b",
  leftSidebarOpen: false,
  rightSidebarOpen: true,
};
/**
 * A missing `activeTab` is not the same as null: null says that no tab is shown, while undefined
 * is refused.
 */
const { activeTab: _activeTab, ...groupWithoutActiveTab } = group;

// `activeGroupId` need only be a text. Nothing looks for it in the tree, so "gone" passes.
test.each([
  ["one group", layout],
  ["a split within a split", { ...layout, root: { ...split, children: [split, empty] } }],
  ["a focus that no group has", { ...layout, activeGroupId: "gone" }],
  ["an unknown panel, or none", { ...layout, leftSidebarPanel: undefined }],
  ["members of a newer version", { ...layout, root: { ...group, history: { back: [] } }, zoom: 2 }],
  ["the old format", oldLayout],
])("takes %s", (_name, value) => {
  expect(isPersistedWorkspace(value)).toBe(true);
});

// The check descends through every split, so `{}` as a grandchild of the root refuses the whole
// layout.
test.each([
  ["nothing", null],
  ["a list", [layout]],
  ["another format", { ...layout, version: 3 }],
  ["no tree", { ...layout, root: null }],
  ["a sidebar that is neither open nor closed", { ...layout, rightSidebarOpen: "yes" }],
  ["a panel that is no text", { ...layout, leftSidebarPanel: 1 }],
  ["a group that doesn't say what it shows", { ...layout, root: groupWithoutActiveTab }],
  ["a tab that is no path", { ...layout, root: { ...group, tabs: [7] } }],
  ["a pinned tab that is no path", { ...layout, root: { ...group, pinned: [null] } }],
  ["a split in three", { ...layout, root: { ...split, children: [group, empty, empty] } }],
  ["a split of one size", { ...layout, root: { ...split, sizes: [1] } }],
  ["sizes as texts", { ...layout, root: { ...split, sizes: ["1", "1"] } }],
  ["a size that is not a number", { ...layout, root: { ...split, sizes: [0.5, Number.NaN] } }],
  ["a split in no direction", { ...layout, root: { ...split, direction: "diagonal" } }],
  ["a fault deep in the tree", { ...layout, root: { ...split, children: [split, {}] } }],
  ["the old format without its tabs", { ...oldLayout, tabs: undefined }],
])("refuses %s", (_name, value) => {
  expect(isPersistedWorkspace(value)).toBe(false);
});

test("turns the old list of tabs into one group", () => {
  const workspace = normalizePersistedWorkspace(oldLayout as never);
  // The new group's id differs on each run, so it is matched by its form, and the focus is
  // compared with the id that this result has.
  expect(workspace).toEqual({
    version: 2,
    root: {
      kind: "tabs",
      id: expect.stringMatching(/^pane-[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/),
      tabs: ["a", "b"],
      activeTab: "b",
    },
    activeGroupId: workspace.root.id,
    leftSidebarOpen: false,
    rightSidebarOpen: true,
    leftSidebarPanel: "topics",
  });
});

// An unknown panel passes the check as a text and is replaced only here: "graph" becomes "topics",
// while "bookmarks" stays.
test.each([
  ["graph", "topics"],
  [undefined, "topics"],
  ["bookmarks", "bookmarks"],
])("reads the panel %s as %s, and changes nothing else", (stored, leftSidebarPanel) => {
  const workspace = { ...layout, root: split, leftSidebarPanel: stored };
  expect(normalizePersistedWorkspace(workspace as never)).toEqual({
    ...workspace,
    leftSidebarPanel,
  });
});

// The keys are free, even an empty one, but each must lead to a list of texts, which may be empty.
test.each([
  ["an order", { "": ["Ruth.md"], "Topics/Grace": [] }, true],
  ["no order yet", {}, true],
  ["a list", [["Ruth.md"]], false],
  ["a folder without a list", { "": "Ruth.md" }, false],
  ["a name that is no text", { "": ["Ruth.md", 1] }, false],
])("checks the order of files: %s", (_name, value, isValid) => {
  expect(isFileOrder(value)).toBe(isValid);
});
