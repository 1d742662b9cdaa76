/*
 * Calls the graph tools as a model would and checks both their answers and the requests that they
 * send to the window. Requests are caught by a spy on broadcast, and the window's side is played
 * by handing its state message to the handlers. What the tools remember of the graph lives on
 * between tests: the group test must start before any state has been reported, and the last test
 * reads the state which that one reported. Their order therefore counts.
 */
import { resolve } from "node:path";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { GraphControlSettings } from "../../../shared/graph";
import { callTool, makeToolContext } from "../../../test/harness/tool-context";
import { allHandlersReady, takeMessage } from "../../frame/ipc";
import { broadcast, type ConnectedPage } from "../../frame/windows";
import { registerGraphViewHandlers } from "../../graph/handlers";
import { registerAllTools } from "./all-tools";

// With spy, the module's functions still run as they are and their calls are recorded as well.
vi.mock("../../frame/windows", { spy: true });

const call = (tool: string, args: object = {}) =>
  callTool(makeToolContext({ studyRoot: "/Study" }), `graph_${tool}`, args);

/** The requests to the window, without their numbers. */
const sent = () =>
  vi.mocked(broadcast).mock.calls.map(([, request]) => {
    // Left out so that the rest can be compared whole: a request with nothing but its number
    // becomes {}.
    const { nonce, ...rest } = request as { nonce: number };
    return rest;
  });

beforeAll(() => {
  registerAllTools();
  registerGraphViewHandlers();
  allHandlersReady();
});
// The void matters: mockClear returns the mock, which is a function, and Vitest would take a
// function returned from here as a cleanup and call it after the test.
beforeEach(() => void vi.mocked(broadcast).mockClear());

// Each row gives the tool, its arguments, the patch sent (null for none) and the summary. Numbers
// are brought into range, not refused: a linkDistance of 1000 becomes 400, a centerStrength of -1
// becomes 0, and a depth of 2.5 becomes 3. A number written as a string is dropped, and if nothing
// else is left, the patch counts as empty.
test.each<[string, object, object | null, string]>([
  ["set_scope", { depth: 2.5 }, { depth: 3 }, "Graph: scope depth"],
  [
    "set_scope",
    { direction: "in", scope: "local" },
    { scope: "local", direction: "in" },
    "Graph: scope scope, direction",
  ],
  ["set_scope", { scope: "ALL", direction: "up" }, null, "Set scope failed: bad scope"],
  ["set_scope", { direction: "up" }, null, "Set scope failed: bad direction"],
  ["set_scope", { depth: "2" }, null, "Set scope failed: empty patch"],
  ["set_color_mode", { colorMode: "topic" }, { colorMode: "topic" }, "Graph: color topic"],
  ["set_color_mode", {}, null, "Color mode failed: bad value"],
  [
    "apply_filters",
    { selectedTags: ["#hope", 3, "Faith"], hideOrphans: "yes", query: 5 },
    { selectedTags: ["hope", "Faith"], hideOrphans: false, query: "" },
    "Graph: filter selectedTags, hideOrphans, query",
  ],
  [
    "apply_filters",
    { selectedFolders: [] },
    { selectedFolders: [] },
    "Graph: filter selectedFolders",
  ],
  ["apply_filters", { selectedTags: "hope" }, null, "Filters failed: empty patch"],
  [
    "set_forces",
    { centerStrength: -1, linkDistance: 1000, linkStrength: 0.75, repelStrength: "60" },
    { forces: { linkDistance: 400, linkStrength: 0.75, centerStrength: 0 } },
    "Graph: forces linkDistance, linkStrength, centerStrength",
  ],
  ["set_forces", {}, null, "Set forces failed: empty patch"],
  ["add_group", { query: "x", color: 16777215.5 }, null, "Add group failed: bad color"],
  ["add_group", { query: " " }, null, "Add group failed: empty query"],
  ["remove_group", { clear: "true" }, null, "Remove group failed: empty selector"],
])("%s with %j", async (tool, args, patch, summary) => {
  expect((await call(tool, args)).summary).toBe(summary);
  expect(sent()).toEqual(patch ? [{ patch }] : []);
});

test("turns the graph to a note of the study", async () => {
  await call("focus_note", { path: "Ruth.md" });
  await call("focus_note", { path: "../Ruth.md" });
  await call("fit");
  // Two requests for three calls: the path that leads out of the study sends nothing.
  expect(sent()).toEqual([{ absolutePath: resolve("/Study/Ruth.md") }, {}]);
});

const [PINK, BLUE, GREEN] = [0xf472b6, 0x60a5fa, 0x34d399];
/**
 * Picked for the tests below: the one group already has the palette's second colour, and the
 * forces have decimals to round.
 */
const CONTROLS: GraphControlSettings = {
  scope: "all",
  depth: 1,
  direction: "both",
  selectedTags: ["hope"],
  selectedFolders: [],
  hideOrphans: false,
  hiddenIds: ["a", "b"],
  colorMode: "topic",
  query: "",
  arrows: true,
  groups: [{ query: "Hope", color: BLUE }],
  forces: { repelStrength: 300.4, linkDistance: 123.6, linkStrength: 0.4567, centerStrength: 0.08 },
  nodeSizeScale: 1,
};

test("adds groups one by one, to those of the person", async () => {
  expect((await call("get_view")).summary).toBe("Graph view: never opened");
  const lastPatch = () => sent().at(-1);
  const [faith, love] = [
    { query: "faith", color: PINK },
    { query: "love", color: BLUE },
  ];
  // Colours go by what is free: faith takes pink, so love gets blue.
  await call("add_group", { query: " faith " });
  expect((await call("add_group", { query: "love" })).result).toBe(
    'Added graph group: query="love", color=#60a5fa.',
  );
  // Nobody knows yet which groups the person has.
  expect(lastPatch()).toEqual({ patch: { groups: [faith, love], areGroupsAdditions: true } });

  const report = { isMounted: false, controls: CONTROLS };
  // From here on the person's groups are known, so a patch carries the full list instead of
  // additions. Blue now belongs to Hope, which moves love on to green.
  await takeMessage({} as ConnectedPage, "graph:view-state-pushed", [report]);
  await call("add_group", { query: "faith" });
  await call("add_group", { query: "love" });
  const [hope] = CONTROLS.groups;
  expect(lastPatch()).toEqual({
    patch: { groups: [hope, faith, { query: "love", color: GREEN }] },
  });

  const remove = async (selector: object) => (await call("remove_group", selector)).result;
  expect(await remove({ index: 3 })).toBe("(no group at index 3; current group count is 3)");
  // A query takes precedence over an index: group 0 exists, yet nothing is removed.
  expect(await remove({ query: "peace", index: 0 })).toBe(
    "(no matching group found — current count: 3)",
  );
  // A negative index counts as 0 and not from the end, so this removes Hope and leaves faith and
  // love.
  expect(await remove({ index: -2 })).toBe("Graph groups updated: removed group at index 0.");
  expect(await remove({ query: "LOVE" })).toBe(
    'Graph groups updated: removed 1 group(s) matching "LOVE".',
  );
  expect(lastPatch()).toEqual({ patch: { groups: [faith] } });
  // Here clear outranks the query, which matches nothing; one group was left after the two
  // removals.
  expect(await remove({ clear: true, query: "x" })).toBe(
    "Graph groups updated: cleared 1 group(s).",
  );
  expect(lastPatch()).toEqual({ patch: { groups: [] } });
});

test("tells how the graph is set, in round figures", async () => {
  const { result, summary } = await call("get_view");
  expect(summary).toBe("Graph view: cached (closed)");
  // Compared as text, so the order of the keys and the indentation count too. The groups are those
  // of the window's last report: what the previous test added and cleared afterwards does not
  // show. Of the hidden notes only the number is told, 2 for "a" and "b", and 0.4567 is rounded to
  // 0.46.
  expect(result).toBe(
    JSON.stringify(
      {
        isMounted: false,
        scope: "all",
        depth: 1,
        direction: "both",
        colorMode: "topic",
        hideOrphans: false,
        arrows: true,
        nodeSizeScale: 1,
        selectedTags: ["hope"],
        ...{
          selectedFolders: [],
          hiddenIdsCount: 2,
          groups: [{ query: "Hope", color: "#60a5fa" }],
        },
        forces: { linkDistance: 124, linkStrength: 0.46, repelStrength: 300, centerStrength: 0.08 },
      },
      null,
      2,
    ),
  );
});
