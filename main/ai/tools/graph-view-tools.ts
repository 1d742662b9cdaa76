/*
 * Turns a model's tool calls into messages for the graph view, and reads back the state that the
 * graph last reported. In each tool `parse` checks the raw arguments and either throws a
 * `ToolError` or returns a typed value, which `execute` then acts on. Scope, filters and forces
 * travel as patches that hold the given fields alone, so the others stay as they are. Groups go as
 * a whole list instead: it is worked out from `currentGroups` and sent through `sendGroups`, which
 * remembers it in `lastSent` so that a second call builds on the first before the graph has
 * answered.
 */
import {
  CENTER_RANGE,
  type GraphColorGroup,
  type GraphControlsPatch,
  type GraphForces,
  type GraphViewState,
  hex6,
  LINK_DISTANCE_RANGE,
  LINK_STRENGTH_RANGE,
  MAX_DEPTH,
  MIN_DEPTH,
  nextGroupColor,
  REPEL_RANGE,
} from "../../../shared/graph";
import {
  broadcastGraphApplyControls,
  broadcastGraphFit,
  broadcastGraphFocus,
  getGraphViewState,
} from "../../graph/handlers";
import { getArray, getInt, getStrictBool, getString } from "./arguments";
import {
  type AiTool,
  defineTools,
  succeeded,
  type ToolArguments,
  ToolError,
  type ToolExecution,
} from "./registry";
import { requireMdPathStrict, resolveStudyPath } from "./study-paths";

/**
 * The highest color that is accepted, itself included.
 */
const MAX_COLOR = 0xffffff;

/** In the order in which they are read and reported. */
const FORCE_RANGES = {
  linkDistance: LINK_DISTANCE_RANGE,
  linkStrength: LINK_STRENGTH_RANGE,
  repelStrength: REPEL_RANGE,
  centerStrength: CENTER_RANGE,
};
/**
 * `Object.keys` yields plain strings, hence the cast. This list drives both the reading of the
 * arguments and the error text, while `describeView` names the forces by itself.
 */
const FORCE_NAMES = Object.keys(FORCE_RANGES) as (keyof GraphForces)[];

/**
 * The path is checked in `execute` because resolving it needs the study from the context. The
 * graph gets the absolute path, the model reads its own spelling again.
 */
const focusNote: AiTool<{ path: string }> = {
  name: "graph_focus_note",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const absolutePath = await resolveStudyPath(context, path, "Graph focus");
    requireMdPathStrict(path, "Graph focus", "focused on the graph");
    broadcastGraphFocus(absolutePath);
    return succeeded(
      `Graph centered on "${path}". If the graph view isn't currently open the focus will apply when the user opens it.`,
      `Graph: focus ${path}`,
    );
  },
};

/**
 * Builds a patch field by field. An empty scope or direction counts as left out, while another
 * unknown word stops the call before anything is sent.
 */
const setScope: AiTool<GraphControlsPatch> = {
  name: "graph_set_scope",
  parse(args) {
    const patch: GraphControlsPatch = {};
    const scope = getString(args, "scope");
    if (scope === "all" || scope === "local") patch.scope = scope;
    else if (scope !== "") {
      throw new ToolError("Error: scope must be 'all' or 'local'.", "Set scope failed: bad scope");
    }
    const depth = getInt(args, "depth");
    // A depth that is no finite number is left out without an error; one out of range is moved to
    // the nearest bound, so the model isn't told of the change.
    if (Number.isFinite(depth)) {
      patch.depth = clamp(Math.round(depth), { min: MIN_DEPTH, max: MAX_DEPTH });
    }
    const direction = getString(args, "direction");
    if (direction === "both" || direction === "in" || direction === "out") {
      patch.direction = direction;
    } else if (direction !== "") {
      throw new ToolError(
        "Error: direction must be 'both', 'in', or 'out'.",
        "Set scope failed: bad direction",
      );
    }
    // Without this an empty patch would be sent and reported as a success with no field named.
    requireFields(patch, "scope, depth, or direction", "Set scope");
    return patch;
  },
  async execute(patch) {
    broadcastGraphApplyControls(patch);
    const fields = Object.keys(patch).join(", ");
    return succeeded(
      `Graph scope updated (${fields}). If the graph isn't currently open the change applies when the user opens it.`,
      `Graph: scope ${fields}`,
    );
  },
};

/**
 * The mode is the one argument here, so an empty one is an error and not a field left out.
 */
const setColorMode: AiTool<{ colorMode: "none" | "topic" }> = {
  name: "graph_set_color_mode",
  parse(args) {
    const colorMode = getString(args, "colorMode");
    if (colorMode === "none" || colorMode === "topic") return { colorMode };
    throw new ToolError(
      "Error: colorMode must be 'none' or 'topic'.",
      "Color mode failed: bad value",
    );
  },
  async execute({ colorMode }) {
    broadcastGraphApplyControls({ colorMode });
    return succeeded(`Graph color mode set to "${colorMode}".`, `Graph: color ${colorMode}`);
  },
};

/** A field that is left out leaves its filter alone, an empty one clears it. */
const applyFilters: AiTool<GraphControlsPatch> = {
  name: "graph_apply_filters",
  parse(args) {
    const patch: GraphControlsPatch = {};
    // `undefined` means left out and an empty list means clear. The tests below work because an
    // empty array is truthy: `[]` gets into the patch, `undefined` doesn't.
    const [tags, folders] = [getTexts(args, "selectedTags"), getTexts(args, "selectedFolders")];
    // Takes off one leading mark, so "#hope" and "hope" both become "hope".
    if (tags) patch.selectedTags = tags.map((tag) => tag.replace(/^#/, ""));
    if (folders) patch.selectedFolders = folders;
    // `false` and an empty query are values in their own right, so presence is asked for first.
    // Read without that test, both fields would be in every patch and overwrite what is set.
    if (Object.hasOwn(args, "hideOrphans")) patch.hideOrphans = getStrictBool(args, "hideOrphans");
    if (Object.hasOwn(args, "query")) patch.query = getString(args, "query");
    requireFields(patch, "selectedTags, selectedFolders, hideOrphans, or query", "Filters");
    return patch;
  },
  async execute(patch) {
    broadcastGraphApplyControls(patch);
    const fields = Object.keys(patch).join(", ");
    return succeeded(`Graph filters updated (${fields}).`, `Graph: filter ${fields}`);
  },
};

/**
 * A `null` color means that none was chosen; the pick waits for `execute`, since it depends on the
 * groups there are by then.
 */
const addGroup: AiTool<{ query: string; color: number | null }> = {
  name: "graph_add_group",
  parse(args) {
    const query = getString(args, "query").trim();
    if (query === "") {
      throw new ToolError(
        "Error: query is required (e.g. `tag:hope`, `topic:Sabbath`, plain text).",
        "Add group failed: empty query",
      );
    }
    // Rounding comes before the range check, so 16777215.4 passes as 16777215. `NaN` stays `NaN`,
    // skips the check and ends as `null`.
    const color = Math.round(getInt(args, "color"));
    if (Number.isFinite(color) && (color < 0 || color > MAX_COLOR)) {
      throw new ToolError(
        "Error: color must be a 24-bit RGB integer (0–0xFFFFFF).",
        "Add group failed: bad color",
      );
    }
    return { query, color: Number.isFinite(color) ? color : null };
  },
  async execute({ query, color: chosen }) {
    const groups = currentGroups();
    // `??` and not `||`, because 0 is black and a valid choice.
    const color = chosen ?? nextGroupColor(groups);
    sendGroups([...groups, { query, color }]);
    return succeeded(
      `Added graph group: query=${JSON.stringify(query)}, color=${hex6(color)}.`,
      `Graph: +group ${query}`,
    );
  },
};

/**
 * The selectors have a fixed precedence: `clear` first, then `query`, then `index`. A call with
 * both a query and an index ignores the index.
 */
const removeGroup: AiTool<{ query: string; index: number | null; clear: boolean }> = {
  name: "graph_remove_group",
  parse(args) {
    const query = getString(args, "query").trim();
    const index = getInt(args, "index");
    const clear = getStrictBool(args, "clear");
    if (query === "" && !Number.isFinite(index) && !clear) {
      throw new ToolError(
        "Error: provide query, index, or clear: true.",
        "Remove group failed: empty selector",
      );
    }
    // Fractions are cut and negatives become 0: 1.9 gives 1, and -3 gives 0.
    return { query, index: Number.isFinite(index) ? Math.max(0, Math.trunc(index)) : null, clear };
  },
  async execute({ query, index, clear }) {
    const groups = currentGroups();
    const count = groups.length;
    if (clear) return replaceGroups([], `cleared ${count} group(s)`);
    if (query !== "") {
      const wanted = query.toLowerCase();
      // Compares whole queries without regard to case, and drops each match: "Tag:Hope" removes
      // every "tag:hope" but leaves "tag:hopeful".
      const kept = groups.filter((group) => group.query.toLowerCase() !== wanted);
      if (kept.length === count) {
        return succeeded(
          `(no matching group found — current count: ${count})`,
          "Graph: remove-group no-match",
        );
      }
      const removed = `removed ${count - kept.length} group(s) matching ${JSON.stringify(query)}`;
      return replaceGroups(kept, removed);
    }
    // With no query and no `clear`, `parse` has made sure of an index, so the `null` test is there
    // to narrow the type. With 2 groups, index 2 is already out of range.
    if (index === null || index >= count) {
      return succeeded(
        `(no group at index ${index}; current group count is ${count})`,
        "Graph: remove-group out-of-range",
      );
    }
    // `toSpliced` returns a copy. The list may be the one held by `lastSent` or by the graph's
    // report, and neither may change in place.
    return replaceGroups(groups.toSpliced(index, 1), `removed group at index ${index}`);
  },
};

const setForces: AiTool<Partial<GraphForces>> = {
  name: "graph_set_forces",
  parse(args) {
    const forces: Partial<GraphForces> = {};
    for (const name of FORCE_NAMES) {
      // Each force is held to its own range but not rounded here.
      const value = getInt(args, name);
      if (Number.isFinite(value)) forces[name] = clamp(value, FORCE_RANGES[name]);
    }
    requireFields(forces, FORCE_NAMES.join(", "), "Set forces");
    return forces;
  },
  async execute(forces) {
    // The forces are nested under one key, with the given ones alone in it.
    broadcastGraphApplyControls({ forces });
    const fields = Object.keys(forces).join(", ");
    return succeeded(`Graph forces updated (${fields}).`, `Graph: forces ${fields}`);
  },
};

const fit: AiTool = {
  name: "graph_fit",
  parse: () => null,
  async execute() {
    broadcastGraphFit();
    return succeeded(
      "Graph fitted to screen. If the graph view isn't open, the request is queued.",
      "Graph: fit",
    );
  },
};

/**
 * Having no state yet is a normal answer and not an error, so the model can pass the advice on to
 * the user.
 */
const getView: AiTool = {
  name: "graph_get_view",
  parse: () => null,
  async execute() {
    const state = getGraphViewState();
    if (!state) {
      return succeeded(
        "(graph view has not been opened yet in this session — no state to read. Tell the user to open the graph tab to populate the cache.)",
        "Graph view: never opened",
      );
    }
    return succeeded(
      JSON.stringify(describeView(state), null, 2),
      state.isMounted ? "Graph view: read state" : "Graph view: cached (closed)",
    );
  },
};

/** What sets the graph, and tells how it is set. */
export const GRAPH_VIEW_TOOLS = [
  ...defineTools("graph-mutate", "sequential", [
    focusNote,
    setScope,
    setColorMode,
    applyFilters,
    addGroup,
    removeGroup,
    setForces,
    fit,
  ]),
  ...defineTools("graph-mutate", "read", [getView]),
];

/** The groups as they were sent last, and what the graph had reported by then. */
let lastSent: { groups: GraphColorGroup[]; report: GraphViewState | null } | null = null;

/** As they were sent, until the graph reports anew: its answer comes later than the next call. */
function currentGroups(): GraphColorGroup[] {
  // The comparison is by identity: the same object means that the graph hasn't reported since the
  // last sending. With no report, adding A and then B finds `null` both times, so the second call
  // starts from [A] and sends [A, B]. Before any sending `lastSent?.report` is `undefined`, which
  // doesn't equal `null`, and the report's own groups are used.
  const report = getGraphViewState();
  if (lastSent?.report === report) return lastSent.groups;
  return report?.controls.groups ?? [];
}

/**
 * All changes of groups must go through here; one sent past it would be missing from `lastSent`
 * and lost in the next call.
 */
function sendGroups(groups: GraphColorGroup[]): void {
  const report = getGraphViewState();
  lastSent = { groups, report };
  // Without a report nobody here knows the groups that the person has stored.
  broadcastGraphApplyControls(report ? { groups } : { groups, areGroupsAdditions: true });
}

function replaceGroups(groups: GraphColorGroup[], action: string): ToolExecution {
  sendGroups(groups);
  return succeeded(`Graph groups updated: ${action}.`, `Graph: -group (${groups.length} remain)`);
}

/**
 * Shortens the state for a model: hidden notes become a count, colors become hex text and scales
 * are rounded.
 */
function describeView({ isMounted, controls }: GraphViewState) {
  const { scope, depth, direction, colorMode, hideOrphans, arrows } = controls;
  const { linkDistance, linkStrength, repelStrength, centerStrength } = controls.forces;
  return {
    isMounted,
    scope,
    depth,
    direction,
    colorMode,
    hideOrphans,
    arrows,
    nodeSizeScale: toHundredths(controls.nodeSizeScale),
    selectedTags: controls.selectedTags,
    selectedFolders: controls.selectedFolders,
    hiddenIdsCount: controls.hiddenIds.length,
    groups: controls.groups.map(({ query, color }) => ({ query, color: hex6(color) })),
    forces: {
      linkDistance: Math.round(linkDistance),
      linkStrength: toHundredths(linkStrength),
      repelStrength: Math.round(repelStrength),
      centerStrength: toHundredths(centerStrength),
    },
  };
}

/**
 * Counts keys, not values, so a patch of `hideOrphans: false` is not empty.
 */
function requireFields(patch: object, names: string, prefix: string): void {
  if (Object.keys(patch).length > 0) return;
  throw new ToolError(`Error: provide at least one of ${names}.`, `${prefix} failed: empty patch`);
}

/**
 * Drops items that aren't text, and passes `undefined` on so that callers can tell a missing list
 * from an empty one.
 */
function getTexts(args: ToolArguments, name: string): string[] | undefined {
  return getArray(args, name)?.filter((item) => typeof item === "string");
}

function clamp(value: number, { min, max }: { min: number; max: number }): number {
  return Math.min(max, Math.max(min, value));
}

/**
 * For example 0.456 becomes 46 / 100 = 0.46.
 */
function toHundredths(value: number): number {
  return Math.round(value * 100) / 100;
}
