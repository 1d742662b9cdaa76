import type { LeftSidebarPanel, NavHistoryEntry, TabPath } from "../../../shared/workspace";
import { searchRequest } from "../../sidebar/search-request";
import {
  GRAPH_TAB_PATH,
  isSpecialPath,
  MAPS_TAB_PATH,
  topicNameToPath,
} from "../../workspace/tab-paths";
import { findGroup } from "../../workspace/tree";
import type { Workspace } from "../../workspace/workspace";
import type { OpenFiles } from "../study/open-files";

interface OpeningDeps {
  workspace: Workspace;
  notes: Pick<OpenFiles, "find" | "finish" | "loadFileContent" | "openWhenSaved">;
  /** Where a group is now: its active tab, with caret and scroll when an editor shows it. */
  positionOf(groupId: string): NavHistoryEntry | undefined;
}

export type Opening = ReturnType<typeof createOpening>;

/** What puts things on the screen: opens them in tabs and panes, and moves through their history. */
export function createOpening({ workspace, notes, positionOf }: OpeningDeps) {
  const { dispatch, getState } = workspace;

  function navigateInHistory(type: "NAVIGATE_BACK" | "NAVIGATE_FORWARD", groupId: string): void {
    dispatch({ type, groupId, from: positionOf(groupId) });
    const path = findGroup(getState().root, groupId)?.activeTab;
    if (path) void notes.loadFileContent(path);
    // Only notes have an editor, which caret and scroll wait for.
    if (isSpecialPath(path)) dispatch({ type: "CLEAR_PENDING_RESTORE", groupId });
  }

  /** Opens a note or a special path as a tab of the given group, else of the focused one. */
  function handleOpenFile(asked: TabPath, groupId?: string): Promise<void> {
    return notes.openWhenSaved(asked, (path) => {
      dispatch({ type: "OPEN_TAB", path, groupId });
      return notes.loadFileContent(path);
    });
  }

  return {
    /** Opens a note or a special path as a tab of the given group, else of the focused one. */
    handleOpenFile,

    /** Opens the atlas in the focused group. */
    handleOpenMaps: (): Promise<void> => handleOpenFile(MAPS_TAB_PATH),

    handleOpenGraph: () => handleOpenFile(GRAPH_TAB_PATH),

    /** Opens a topic's own page. */
    handleOpenTopicOverview: (topicName: string, groupId?: string) =>
      handleOpenFile(topicNameToPath(topicName), groupId),

    /** Opens a path in a new pane to the right of the focused one. */
    handleCtxOpenToRight(path: TabPath): void {
      const groupId = getState().activeGroupId;
      dispatch({ type: "SPLIT_GROUP", groupId, direction: "horizontal", newTabPath: path });
      void notes.loadFileContent(path);
    },

    handleSplitActive(): void {
      const groupId = getState().activeGroupId;
      dispatch({ type: "SPLIT_GROUP", groupId, direction: "horizontal" });
    },

    handleActivateTab(groupId: string, path: TabPath): void {
      dispatch({ type: "ACTIVATE_TAB", groupId, path });
      void notes.loadFileContent(path);
    },

    /** Closes a tab once its note is written; one that can't be stays open. */
    async handleCloseTab(groupId: string, path: TabPath): Promise<void> {
      const note = notes.find(path); // it may get another name before it is written
      if (!(await notes.finish([path]))) return;
      workspace.close({ type: "CLOSE_TAB", groupId, path: note?.path ?? path });
    },

    handleFocusGroup(groupId: string): void {
      dispatch({ type: "FOCUS_GROUP", groupId });
    },

    /** Closes a pane once its notes are written; with one that can't be it stays. */
    async handleCloseGroup(groupId: string): Promise<void> {
      const tabs = findGroup(getState().root, groupId)?.tabs ?? [];
      if (await notes.finish(tabs)) workspace.close({ type: "CLOSE_GROUP", groupId });
    },

    /** Shows a path in place of what the group shows. Back leads there again. */
    handleNavigateTo(groupId: string, to: TabPath): void {
      dispatch({ type: "NAVIGATE_TO", groupId, to, from: positionOf(groupId) });
      void notes.loadFileContent(to);
    },

    handleNavigateBack(groupId: string): void {
      navigateInHistory("NAVIGATE_BACK", groupId);
    },

    handleNavigateForward(groupId: string): void {
      navigateInHistory("NAVIGATE_FORWARD", groupId);
    },

    /** Shows a panel in the left column, which opens. */
    handleSelectPanel(panel: LeftSidebarPanel): void {
      dispatch({ type: "SET_LEFT_PANEL", panel });
      dispatch({ type: "SET_LEFT_SIDEBAR", open: true });
      if (panel === "search") searchRequest.setState({}); // it may be open without the keyboard's focus
    },
  };
}
