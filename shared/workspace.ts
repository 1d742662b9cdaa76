export const LEFT_SIDEBAR_PANELS = [
  "topics",
  "bible",
  "canvases",
  "search",
  "tags",
  "bookmarks",
] as const;
export type LeftSidebarPanel = (typeof LEFT_SIDEBAR_PANELS)[number];

/** Names what a tab shows: a file's absolute path, or a special path such as "bible://…". */
export type TabPath = string;

/** One remembered position in a group's history. */
export interface NavHistoryEntry {
  path: TabPath;
  cursor?: number;
  scrollTop?: number;
}

export interface TabGroup {
  kind: "tabs";
  id: string;
  /** In strip order, each path once. */
  tabs: TabPath[];
  activeTab: TabPath | null;
  /** Absent rather than empty. */
  pinned?: TabPath[];
  /** Both lists with the newest entry last. */
  history?: { back: NavHistoryEntry[]; forward: NavHistoryEntry[] };
  /** The position still to be applied to the group's editor. */
  pendingRestore?: NavHistoryEntry;
}

export interface PaneSplit {
  kind: "split";
  id: string;
  /** "horizontal" puts the children side by side, "vertical" on top of each other. */
  direction: "horizontal" | "vertical";
  children: [PaneNode, PaneNode];
  /** The children's shares, which add up to 1. */
  sizes: [number, number];
}

export type PaneNode = TabGroup | PaneSplit;

/** Groups and splits draw their ids from here. */
export function newPaneId(): string {
  const { crypto } = globalThis as { crypto?: { randomUUID?(): string } };
  const unique =
    crypto?.randomUUID?.() ?? // which a page has only when its origin counts as secure
    `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
  return `pane-${unique}`;
}

export function emptyTabGroup(id = newPaneId()): TabGroup {
  return { kind: "tabs", id, tabs: [], activeTab: null };
}
