/**
 * What a study's layout and order files may hold. They are checked when they are written and when
 * they are read, as people copy, merge and edit them too.
 */
import { isRecord, isString, isStringOrNull } from "./settings";
import type { FileOrder, PersistedWorkspace } from "./study";
import {
  emptyTabGroup,
  LEFT_SIDEBAR_PANELS,
  type LeftSidebarPanel,
  type PaneNode,
  type PaneSplit,
  type TabGroup,
  type TabPath,
} from "./workspace";

const WORKSPACE_FORMAT_VERSION = 2;

/** The layout as older versions saved it: one list of tabs. */
interface PersistedWorkspaceV1 {
  version: 1;
  tabs: TabPath[];
  activeTab: TabPath | null;
  leftSidebarOpen: boolean;
  rightSidebarOpen: boolean;
  leftSidebarPanel?: LeftSidebarPanel;
}

/** Whether a layout may be stored. Members that it has beyond its format do no harm. */
export function isPersistedWorkspace(
  value: unknown,
): value is PersistedWorkspace | PersistedWorkspaceV1 {
  return isPersistedWorkspaceV2(value) || isPersistedWorkspaceV1(value);
}

/** A valid layout of either format as today's window takes it. */
export function normalizePersistedWorkspace(
  stored: PersistedWorkspace | PersistedWorkspaceV1,
): PersistedWorkspace {
  const workspace = stored.version === 1 ? migrateV1ToV2(stored) : stored;
  if (isLeftSidebarPanel(workspace.leftSidebarPanel)) return workspace;
  return { ...workspace, leftSidebarPanel: "topics" };
}

/** In place of a saved layout that can't be understood. */
export function emptyWorkspace(): PersistedWorkspace {
  const root = emptyTabGroup();
  return {
    version: WORKSPACE_FORMAT_VERSION,
    root,
    activeGroupId: root.id,
    leftSidebarOpen: true,
    rightSidebarOpen: true,
    leftSidebarPanel: "topics",
  };
}

export function isFileOrder(value: unknown): value is FileOrder {
  return isRecord(value) && Object.values(value).every(isStringArray);
}

function migrateV1ToV2(old: PersistedWorkspaceV1): PersistedWorkspace {
  const root = { ...emptyTabGroup(), tabs: [...old.tabs], activeTab: old.activeTab };
  return {
    version: WORKSPACE_FORMAT_VERSION,
    root,
    activeGroupId: root.id,
    leftSidebarOpen: old.leftSidebarOpen,
    rightSidebarOpen: old.rightSidebarOpen,
    leftSidebarPanel: old.leftSidebarPanel ?? "topics",
  };
}

function isPersistedWorkspaceV2(value: unknown): value is PersistedWorkspace {
  return (
    isRecord(value) &&
    value.version === WORKSPACE_FORMAT_VERSION &&
    isPaneNode(value.root) &&
    isString(value.activeGroupId) &&
    hasSidebars(value)
  );
}

function isPersistedWorkspaceV1(value: unknown): value is PersistedWorkspaceV1 {
  return (
    isRecord(value) &&
    value.version === 1 &&
    isStringArray(value.tabs) &&
    isStringOrNull(value.activeTab) &&
    hasSidebars(value)
  );
}

/** Which panel it is doesn't matter here: an unknown one gives way to the first on reading. */
function hasSidebars(value: Record<string, unknown>): boolean {
  return (
    typeof value.leftSidebarOpen === "boolean" &&
    typeof value.rightSidebarOpen === "boolean" &&
    (value.leftSidebarPanel === undefined || isString(value.leftSidebarPanel))
  );
}

function isPaneNode(value: unknown): value is PaneNode {
  return isTabGroup(value) || isSplit(value);
}

function isTabGroup(value: unknown): value is TabGroup {
  return (
    isRecord(value) &&
    value.kind === "tabs" &&
    isString(value.id) &&
    isStringArray(value.tabs) &&
    isStringOrNull(value.activeTab) &&
    (value.pinned === undefined || isStringArray(value.pinned))
  );
}

function isSplit(value: unknown): value is PaneSplit {
  return (
    isRecord(value) &&
    value.kind === "split" &&
    isString(value.id) &&
    (value.direction === "horizontal" || value.direction === "vertical") &&
    isPair(value.children, isPaneNode) &&
    isPair(value.sizes, Number.isFinite) // JSON would store not-a-number as null
  );
}

function isPair(value: unknown, isMember: (member: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length === 2 && value.every((member) => isMember(member));
}

function isLeftSidebarPanel(value: unknown): value is LeftSidebarPanel {
  return LEFT_SIDEBAR_PANELS.some((panel) => panel === value);
}

function isStringArray(value: unknown): value is string[] {
  return Array.isArray(value) && value.every(isString);
}
