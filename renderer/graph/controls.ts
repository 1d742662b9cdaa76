import {
  DEFAULT_FORCE_SETTINGS,
  DEFAULT_NODE_SIZE_SCALE,
  type GraphColorGroup,
  type GraphControlSettings,
  type GraphControlsPatch,
  type GraphForces,
  MAX_DEPTH,
  MIN_DEPTH,
} from "../../shared/graph";

/** One record for all studies. */
const CONTROLS_STORAGE_KEY = "quillmarsh:graphControls:v1";

export function defaultControls(): GraphControlSettings {
  return {
    scope: "all",
    depth: MIN_DEPTH,
    direction: "both",
    selectedTags: [],
    selectedFolders: [],
    hideOrphans: false,
    hiddenIds: [],
    colorMode: "topic",
    query: "",
    arrows: false,
    groups: [],
    forces: DEFAULT_FORCE_SETTINGS,
    nodeSizeScale: DEFAULT_NODE_SIZE_SCALE,
  };
}

/** The settings as they were left, whatever else may stand in the storage. */
export function loadPersistedControls(storage: Pick<Storage, "getItem">): GraphControlSettings {
  try {
    const stored = JSON.parse(storage.getItem(CONTROLS_STORAGE_KEY) ?? "null");
    return mergeControlsPatch(defaultControls(), stored);
  } catch {
    return defaultControls();
  }
}

export function persistControls(
  storage: Pick<Storage, "setItem">,
  controls: GraphControlSettings,
): void {
  try {
    storage.setItem(CONTROLS_STORAGE_KEY, JSON.stringify(controls));
  } catch {
    // The graph stays as it is set for as long as it is open.
  }
}

/** The settings with each field of the patch that makes sense. The others are passed over. */
export function mergeControlsPatch(
  controls: GraphControlSettings,
  patch: unknown,
): GraphControlSettings {
  if (typeof patch !== "object" || patch === null) return controls;
  const merged: Record<string, unknown> = { ...controls };
  for (const [field, value] of Object.entries(patch)) {
    const read = Object.hasOwn(FIELDS, field) && FIELDS[field as keyof GraphControlSettings];
    const taken = read ? read(value, controls) : undefined;
    if (taken !== undefined) merged[field] = taken;
  }
  const settings = merged as unknown as GraphControlSettings;
  if (!(patch as GraphControlsPatch).areGroupsAdditions) return settings;
  return { ...settings, groups: addMissingGroups(controls.groups, settings.groups) };
}

function addMissingGroups(groups: GraphColorGroup[], others: GraphColorGroup[]): GraphColorGroup[] {
  const isThere = (other: GraphColorGroup) =>
    groups.some(({ query, color }) => query === other.query && color === other.color);
  return [...groups, ...others.filter((other) => !isThere(other))];
}

type FieldReaders = {
  [Field in keyof GraphControlSettings]: (
    value: unknown,
    controls: GraphControlSettings,
  ) => GraphControlSettings[Field] | undefined;
};

/** What each field takes of a value from outside; `undefined` when it takes nothing. */
const FIELDS: FieldReaders = {
  scope: oneOf("all", "local"),
  depth: (value) => (isFiniteNumber(value) ? clampDepth(value) : undefined),
  direction: oneOf("both", "out", "in"),
  selectedTags: readTexts,
  selectedFolders: readTexts,
  hideOrphans: readBoolean,
  hiddenIds: readTexts,
  colorMode: oneOf("none", "topic"),
  query: (value) => (typeof value === "string" ? value : undefined),
  arrows: readBoolean,
  groups: (value) => (Array.isArray(value) ? value.filter(isColorGroup) : undefined),
  forces: (value, { forces }) =>
    typeof value === "object" && value !== null ? mergeForces(forces, value) : undefined,
  nodeSizeScale: (value) => (isFiniteNumber(value) ? value : undefined),
};

/** The forces with those of the others that are numbers. */
export function mergeForces(forces: GraphForces, others: Partial<GraphForces>): GraphForces {
  const merged = { ...forces };
  for (const name of Object.keys(DEFAULT_FORCE_SETTINGS) as (keyof GraphForces)[]) {
    const value = others[name];
    if (isFiniteNumber(value)) merged[name] = value;
  }
  return merged;
}

function clampDepth(depth: number): number {
  return Math.min(MAX_DEPTH, Math.max(MIN_DEPTH, Math.round(depth)));
}

function oneOf<Choice extends string>(...choices: Choice[]) {
  return (value: unknown) => choices.find((choice) => choice === value);
}

function readTexts(value: unknown): string[] | undefined {
  return Array.isArray(value) ? value.filter((item) => typeof item === "string") : undefined;
}

function readBoolean(value: unknown): boolean | undefined {
  return typeof value === "boolean" ? value : undefined;
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

function isColorGroup(value: unknown): value is GraphColorGroup {
  const { query, color } = (value ?? {}) as Partial<GraphColorGroup>;
  return typeof query === "string" && typeof color === "number";
}
