export interface GraphColorGroup {
  query: string;
  /** 0xRRGGBB. */
  color: number;
}

export interface GraphForces {
  repelStrength: number;
  linkDistance: number;
  linkStrength: number;
  centerStrength: number;
}

/** The graph starts from these, and goes back to them. */
export const DEFAULT_FORCE_SETTINGS: GraphForces = {
  repelStrength: 300,
  linkDistance: 180,
  linkStrength: 0.5,
  centerStrength: 0.08,
};

export const DEFAULT_NODE_SIZE_SCALE = 1;

export const MIN_DEPTH = 1;
export const MAX_DEPTH = 4;

/** What a slider offers. */
export interface SliderRange {
  min: number;
  max: number;
  step: number;
}

export const NODE_SIZE_RANGE: SliderRange = { min: 0.5, max: 2.5, step: 0.1 };
export const REPEL_RANGE: SliderRange = { min: 50, max: 1500, step: 10 };
export const LINK_DISTANCE_RANGE: SliderRange = { min: 40, max: 400, step: 10 };
export const LINK_STRENGTH_RANGE: SliderRange = { min: 0, max: 1.5, step: 0.05 };
export const CENTER_RANGE: SliderRange = { min: 0, max: 0.3, step: 0.01 };

/** The colours that new groups take. */
const GROUP_PRESET_COLORS: readonly number[] = [
  ...[0xf472b6, 0x60a5fa, 0x34d399, 0xa78bfa, 0x22d3ee, 0xfb7185, 0x4ade80, 0xe879f9],
];

/** The first preset that no group has; when all are taken, they are gone through again. */
export function nextGroupColor(groups: readonly GraphColorGroup[]): number {
  const presets = GROUP_PRESET_COLORS;
  const free = presets.find((preset) => groups.every(({ color }) => color !== preset));
  return free ?? (presets[groups.length % presets.length] as number);
}

/** As the page and its canvases write colours: "#0a0a0a". Any number gives one. */
export function hex6(color: number): string {
  return `#${(color & 0xffffff).toString(16).padStart(6, "0")}`;
}

/** The colour that "#0a0a0a" names; `null` for any other text. */
export function parseHex6(text: string): number | null {
  return /^#[0-9a-f]{6}$/i.test(text) ? Number.parseInt(text.slice(1), 16) : null;
}

/** Everything the person can change about what the graph shows and how it is laid out. */
export interface GraphControlSettings {
  scope: "all" | "local";
  depth: number;
  direction: "both" | "out" | "in";
  selectedTags: string[];
  selectedFolders: string[];
  hideOrphans: boolean;
  hiddenIds: string[];
  colorMode: "none" | "topic";
  query: string;
  arrows: boolean;
  groups: GraphColorGroup[];
  forces: GraphForces;
  nodeSizeScale: number;
}

export interface GraphControlsPatch extends Partial<Omit<GraphControlSettings, "forces">> {
  /** Those that are left out stay as they are. */
  forces?: Partial<GraphForces>;
  /**
   * Whether `groups` come to those that the person has stored, which nobody has asked for yet, in place
   * of replacing them. They stand for all that were to be added so far.
   */
  areGroupsAdditions?: boolean;
}

export interface GraphViewState {
  isMounted: boolean;
  controls: GraphControlSettings;
}

/** A new `nonce` tells a repeated request from one already acted on. */
export interface GraphFocusRequest {
  absolutePath: string;
  nonce: number;
}
