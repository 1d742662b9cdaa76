import type { PersistedWorkspace } from "../../shared/study";
import {
  emptyTabGroup,
  type LeftSidebarPanel,
  type NavHistoryEntry,
  type PaneNode,
  type PaneSplit,
  type TabGroup,
  type TabPath,
} from "../../shared/workspace";
import { forgetPaths, openTab, placeTab, removeTab, renamePaths, togglePinned } from "./groups";
import { clearPendingRestore, navigate, navigateTo } from "./history";
import {
  collectPaths,
  findFirstGroup,
  findGroup,
  mapGroup,
  mapGroups,
  removeGroupAndCollapse,
  resizeSplit,
  splitGroup,
} from "./tree";

/** What the window knows of an open path's text. */
export interface TabContent {
  /** `null` while it is not read. */
  content: string | null;
  loading: boolean;
  /** Why it could not be read. */
  error: string | null;
}

/**
 * The arrangement of tabs and panes. Only the actions below change it; each hands back a new value
 * that shares what it doesn't touch, and the very same value where it changes nothing.
 */
export interface WorkspaceState {
  root: PaneNode;
  activeGroupId: string;
  leftSidebarOpen: boolean;
  rightSidebarOpen: boolean;
  leftSidebarPanel: LeftSidebarPanel;
  /** One entry for each open path, in however many groups it shows. */
  contents: ReadonlyMap<TabPath, TabContent>;
}

/** Tabs, panes and columns, without what is written in the notes. */
export type Arrangement = Omit<WorkspaceState, "contents">;

export type WorkspaceAction =
  | { type: "RESTORE"; persisted: PersistedWorkspace }
  | { type: "OPEN_TAB"; path: TabPath; groupId?: string }
  | { type: "ACTIVATE_TAB"; groupId: string; path: TabPath }
  | { type: "CLOSE_TAB"; groupId: string; path: TabPath }
  | { type: "FOCUS_GROUP"; groupId: string }
  | { type: "CLOSE_GROUP"; groupId: string }
  | {
      type: "SPLIT_GROUP";
      groupId: string;
      direction: PaneSplit["direction"];
      newTabPath?: TabPath;
    }
  | { type: "RESIZE_SPLIT"; splitId: string; sizes: [number, number] }
  | {
      type: "MOVE_TAB";
      path: TabPath;
      fromGroupId: string;
      toGroupId: string;
      toIndex: number;
    }
  | { type: "SET_CONTENT" | "UPDATE_CONTENT"; path: TabPath; content: string }
  | { type: "SET_LOADING"; path: TabPath; loading: boolean }
  | { type: "SET_ERROR"; path: TabPath; error: string }
  | { type: "TOGGLE_LEFT_SIDEBAR" }
  | { type: "SET_LEFT_SIDEBAR"; open: boolean }
  | { type: "TOGGLE_RIGHT_SIDEBAR" }
  | { type: "SET_RIGHT_SIDEBAR"; open: boolean }
  | { type: "SET_LEFT_PANEL"; panel: LeftSidebarPanel }
  | { type: "TOGGLE_PIN_TAB"; groupId: string; path: TabPath }
  | { type: "RENAME_PATH"; oldPath: TabPath; newPath: TabPath }
  | { type: "REMOVE_PATH"; path: TabPath }
  | { type: "NAVIGATE_TO"; groupId: string; to: TabPath; from?: NavHistoryEntry }
  | { type: "NAVIGATE_BACK" | "NAVIGATE_FORWARD"; groupId: string; from?: NavHistoryEntry }
  | { type: "CLEAR_PENDING_RESTORE"; groupId: string }
  | { type: "RESET" };

export function makeInitialWorkspace(): WorkspaceState {
  const root = emptyTabGroup();
  return {
    root,
    activeGroupId: root.id,
    leftSidebarOpen: false,
    rightSidebarOpen: false,
    leftSidebarPanel: "topics",
    contents: new Map(),
  };
}

export function workspaceReducer(state: WorkspaceState, action: WorkspaceAction): WorkspaceState {
  switch (action.type) {
    case "RESTORE":
      return restore(action.persisted);
    case "RESET":
      return makeInitialWorkspace();
    case "OPEN_TAB": {
      const groupId = action.groupId ?? state.activeGroupId;
      return showIn(state, groupId, action.path, (group) => openTab(group, action.path));
    }
    case "ACTIVATE_TAB": {
      const { groupId, path } = action;
      if (!findGroup(state.root, groupId)?.tabs.includes(path)) return state;
      return showIn(state, groupId, path, (group) => openTab(group, path));
    }
    case "CLOSE_TAB":
      return closeTab(state, action.groupId, action.path);
    case "FOCUS_GROUP":
      return findGroup(state.root, action.groupId) ? focus(state, action.groupId) : state;
    case "CLOSE_GROUP":
      if (state.root.kind === "tabs" || !findGroup(state.root, action.groupId)) return state;
      return collapse(state, action.groupId);
    case "SPLIT_GROUP": {
      const { groupId, direction, newTabPath } = action;
      if (!findGroup(state.root, groupId)) return state;
      const { root, newGroupId } = splitGroup(state.root, groupId, direction, newTabPath);
      return ensureContent({ ...state, root, activeGroupId: newGroupId }, newTabPath);
    }
    case "RESIZE_SPLIT":
      return withRoot(state, resizeSplit(state.root, action.splitId, action.sizes));
    case "MOVE_TAB":
      return moveTab(state, action);
    case "SET_CONTENT":
    case "UPDATE_CONTENT":
      return setContent(state, action.path, {
        content: action.content,
        loading: false,
        error: null,
      });
    case "SET_LOADING":
      return setContent(state, action.path, { loading: action.loading });
    case "SET_ERROR":
      return setContent(state, action.path, { loading: false, error: action.error });
    case "TOGGLE_LEFT_SIDEBAR":
      return { ...state, leftSidebarOpen: !state.leftSidebarOpen };
    case "SET_LEFT_SIDEBAR":
      return change(state, { leftSidebarOpen: action.open });
    case "TOGGLE_RIGHT_SIDEBAR":
      return { ...state, rightSidebarOpen: !state.rightSidebarOpen };
    case "SET_RIGHT_SIDEBAR":
      return change(state, { rightSidebarOpen: action.open });
    case "SET_LEFT_PANEL":
      return change(state, { leftSidebarPanel: action.panel });
    case "TOGGLE_PIN_TAB":
      return updateGroup(state, action.groupId, (group) => togglePinned(group, action.path));
    case "RENAME_PATH":
      return renamePath(state, action.oldPath, action.newPath);
    case "REMOVE_PATH": {
      const isGone = (path: TabPath) => path === action.path;
      const root = mapGroups(state.root, (group) => forgetPaths(group, isGone));
      return root === state.root ? state : pruneContents({ ...state, root });
    }
    case "NAVIGATE_TO": {
      const { groupId, to, from } = action;
      if (findGroup(state.root, groupId)?.activeTab === to) return state;
      return showIn(state, groupId, to, (group) => navigateTo(group, to, from));
    }
    case "NAVIGATE_BACK":
    case "NAVIGATE_FORWARD": {
      const { groupId, from } = action;
      const direction = action.type === "NAVIGATE_BACK" ? "back" : "forward";
      const target = findGroup(state.root, groupId)?.history?.[direction].at(-1);
      if (!target) return state;
      return showIn(state, groupId, target.path, (group) => navigate(group, direction, from));
    }
    case "CLEAR_PENDING_RESTORE":
      return updateGroup(state, action.groupId, clearPendingRestore);
    default:
      return state;
  }
}

/** The saved form of a workspace: everything but the texts. */
export function toPersisted(state: WorkspaceState): PersistedWorkspace {
  const { contents: _, ...layout } = state;
  return { version: 2, ...layout };
}

function restore({ root, activeGroupId, ...saved }: PersistedWorkspace): WorkspaceState {
  const focused = findGroup(root, activeGroupId) ?? findFirstGroup(root);
  return {
    root,
    activeGroupId: focused.id,
    leftSidebarOpen: false,
    rightSidebarOpen: saved.rightSidebarOpen,
    leftSidebarPanel: saved.leftSidebarPanel ?? "topics",
    contents: new Map(Array.from(collectPaths(root), (path) => [path, FRESH_CONTENT])),
  };
}

/** Closes a tab unless it is pinned. A group in a split goes with its last tab. */
function closeTab(state: WorkspaceState, groupId: string, path: TabPath): WorkspaceState {
  const group = findGroup(state.root, groupId);
  if (!group?.tabs.includes(path) || group.pinned?.includes(path)) return state;
  if (group.tabs.length === 1 && state.root.kind === "split") return collapse(state, groupId);
  return pruneContents(updateGroup(state, groupId, (group) => removeTab(group, path)));
}

/** Removes a group, whatever it holds, and focuses the one that takes its place. */
function collapse(state: WorkspaceState, groupId: string): WorkspaceState {
  const { root, fallbackGroupId } = removeGroupAndCollapse(state.root, groupId);
  return pruneContents({ ...state, root, activeGroupId: fallbackGroupId });
}

function moveTab(
  state: WorkspaceState,
  { path, fromGroupId, toGroupId, toIndex }: Extract<WorkspaceAction, { type: "MOVE_TAB" }>,
): WorkspaceState {
  if (!findGroup(state.root, fromGroupId) || !findGroup(state.root, toGroupId)) return state;
  let { root } = state;
  if (fromGroupId !== toGroupId) {
    root = mapGroup(root, fromGroupId, (group) => removeTab(group, path));
  }
  root = mapGroup(root, toGroupId, (group) => placeTab(group, path, toIndex));
  if (root.kind === "split" && findGroup(root, fromGroupId)?.tabs.length === 0) {
    ({ root } = removeGroupAndCollapse(root, fromGroupId));
  }
  return ensureContent(focus(withRoot(state, root), toGroupId), path);
}

function renamePath(state: WorkspaceState, oldPath: TabPath, newPath: TabPath): WorkspaceState {
  if (oldPath === newPath) return state;
  const rename = (path: TabPath) => (path === oldPath ? newPath : path);
  const root = mapGroups(state.root, (group) => renamePaths(group, rename));
  const content = state.contents.get(oldPath);
  if (!content) return withRoot(state, root);
  const contents = new Map(state.contents).set(newPath, content);
  contents.delete(oldPath);
  return { ...state, root, contents };
}

/** Changes a group so that it shows the path, and gives it the focus. */
function showIn(
  state: WorkspaceState,
  groupId: string,
  path: TabPath,
  update: (group: TabGroup) => TabGroup,
): WorkspaceState {
  if (!findGroup(state.root, groupId)) return state;
  return ensureContent(focus(updateGroup(state, groupId, update), groupId), path);
}

function updateGroup(
  state: WorkspaceState,
  groupId: string,
  update: (group: TabGroup) => TabGroup,
): WorkspaceState {
  return withRoot(state, mapGroup(state.root, groupId, update));
}

function withRoot(state: WorkspaceState, root: PaneNode): WorkspaceState {
  return change(state, { root });
}

function focus(state: WorkspaceState, groupId: string): WorkspaceState {
  return change(state, { activeGroupId: groupId });
}

/** Lays some values over a record; the same record comes back when it holds them already. */
export function change<Value extends object>(value: Value, changes: Partial<Value>): Value {
  const keys = Object.keys(changes) as (keyof Value)[];
  return keys.every((key) => value[key] === changes[key]) ? value : { ...value, ...changes };
}

const FRESH_CONTENT: TabContent = { content: null, loading: false, error: null };

function setContent(
  state: WorkspaceState,
  path: TabPath,
  changes: Partial<TabContent>,
): WorkspaceState {
  const content = change(state.contents.get(path) ?? FRESH_CONTENT, changes);
  if (content === state.contents.get(path)) return state;
  return { ...state, contents: new Map(state.contents).set(path, content) };
}

function ensureContent(state: WorkspaceState, path?: TabPath): WorkspaceState {
  if (path === undefined || state.contents.has(path)) return state;
  return { ...state, contents: new Map(state.contents).set(path, FRESH_CONTENT) };
}

/** Drops the texts of paths that no group shows any more. */
function pruneContents(state: WorkspaceState): WorkspaceState {
  const open = collectPaths(state.root);
  const kept = Array.from(state.contents).filter(([path]) => open.has(path));
  return kept.length === state.contents.size ? state : { ...state, contents: new Map(kept) };
}
