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

/** @public The graph starts from these, and goes back to them. */
export const DEFAULT_FORCE_SETTINGS: GraphForces = {
  repelStrength: 300,
  linkDistance: 180,
  linkStrength: 0.5,
  centerStrength: 0.08,
};

/** @public */
export const DEFAULT_NODE_SIZE_SCALE = 1;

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

export type GraphControlsPatch = Partial<GraphControlSettings>;

export interface GraphViewState {
  isMounted: boolean;
  controls: GraphControlSettings;
}

/** A new `nonce` tells a repeated request from one already acted on. */
export interface GraphFocusRequest {
  absolutePath: string;
  nonce: number;
}
