import { useState } from "react";
import type { PaneNode, TabPath } from "../../../shared/workspace";
import { NO_MEDIA } from "../../editor/media/note-media";
import { NoteViews } from "../../note-pane/note-views";
import { createSaveProblemActions } from "../../note-pane/save-problems";
import { OpenNotes } from "../../notes/open-notes";
import { Scripture } from "../../scripture/scripture";
import { Store, useStore } from "../../stores/store";
import { IconButton, SplitSquareHorizontalIcon } from "../../ui/icons";
import { WorkspaceView } from "../../workspace/panes/WorkspaceView";
import { WantedFocus } from "../../workspace/panes/wanted-focus";
import { GroupTabBar } from "../../workspace/tabs/GroupTabBar";
import { WorkspaceDnd } from "../../workspace/tabs/WorkspaceDnd";
import { findFirstGroup } from "../../workspace/tree";
import { Workspace } from "../../workspace/workspace";
import { drawView, type PaneInputs } from "./views";

interface PanesStageProps {
  root: PaneNode;
  /** The texts of notes by their paths. */
  notes?: Record<TabPath, string>;
  /** Hears what was asked for beyond the arrangement. */
  onAsked?: (request: string, target: string) => void;
}

/** Floats over the top, as the window's own does. */
const HEADER = {
  position: "absolute",
  inset: "0 0 auto",
  zIndex: 1,
  display: "flex",
  height: 44,
} as const;

/** Tabs and panes as they stand in the window, without the rest of it, for their tests. */
export function PanesStage({ root, notes = {}, onAsked }: PanesStageProps) {
  const [workspace] = useState(() => openWorkspace(root));
  const [inputs] = useState(() => makeInputs(workspace, notes, onAsked));
  const state = useStore(workspace);
  return (
    <WorkspaceDnd
      root={state.root}
      onMoveTab={(path, fromGroupId, toGroupId, toIndex) =>
        workspace.dispatch({ type: "MOVE_TAB", path, fromGroupId, toGroupId, toIndex })
      }
    >
      <div style={{ display: "flex", flexDirection: "column", height: "100%" }}>
        <IconButton
          title="Split pane"
          style={{ position: "fixed", top: 4, right: 4, zIndex: 2 }}
          onClick={() => {
            const groupId = workspace.getState().activeGroupId;
            workspace.dispatch({ type: "SPLIT_GROUP", groupId, direction: "horizontal" });
          }}
        >
          <SplitSquareHorizontalIcon size={18} />
        </IconButton>
        {state.root.kind === "tabs" && (
          <div style={HEADER}>
            <GroupTabBar group={state.root} size="large" actions={inputs} />
          </div>
        )}
        <WorkspaceView {...state} headerHidden={false} canvasFocusMode={false} actions={inputs} />
      </div>
    </WorkspaceDnd>
  );
}

function openWorkspace(root: PaneNode): Workspace {
  const workspace = new Workspace();
  const persisted = {
    version: 2 as const,
    root,
    activeGroupId: findFirstGroup(root).id,
    leftSidebarOpen: false,
    rightSidebarOpen: false,
    leftSidebarPanel: "topics" as const,
  };
  workspace.dispatch({ type: "RESTORE", persisted });
  return workspace;
}

function makeInputs(
  workspace: Workspace,
  texts: Record<TabPath, string>,
  onAsked?: PanesStageProps["onAsked"],
): PaneInputs {
  const { dispatch } = workspace;
  const notes = new OpenNotes(makeDisk(texts), workspace);
  const wantedFocus = new WantedFocus();
  const inputs: PaneInputs = {
    workspace,
    wantedFocus,
    drawView: (pane) => drawView({ ...pane, inputs }),
    recorders: [],
    onFocusGroup: (groupId) => dispatch({ type: "FOCUS_GROUP", groupId }),
    onActivateTab: (groupId, path) => dispatch({ type: "ACTIVATE_TAB", groupId, path }),
    onCloseTab: (groupId, path) => dispatch({ type: "CLOSE_TAB", groupId, path }),
    onTogglePinTab: (groupId, path) => dispatch({ type: "TOGGLE_PIN_TAB", groupId, path }),
    onNavigateBack: (groupId) => dispatch({ type: "NAVIGATE_BACK", groupId }),
    onNavigateForward: (groupId) => dispatch({ type: "NAVIGATE_FORWARD", groupId }),
    onCloseGroup: (groupId) => dispatch({ type: "CLOSE_GROUP", groupId }),
    onResizeSplit: (splitId, sizes) => dispatch({ type: "RESIZE_SPLIT", splitId, sizes }),
    loadFileContent: (path) => void notes.loadFileContent(path),
    note: {
      notes,
      views: new NoteViews(wantedFocus),
      saveProblemActions: createSaveProblemActions(
        { saveBytesDialog: async () => null },
        notes,
        async () => false,
      ),
      getStudyPath: () => "/",
      slashCommands: [],
      noteActions: {
        onMoveSelectionToNewNote() {},
        onInsertAnotherNoteHere() {},
        onLinkSelectionToNote() {},
      },
      media: NO_MEDIA,
      onOpenWikilink: (_groupId, link) => onAsked?.("link", link),
      onRenameFile: async (path, name) => void (await notes.renameFile(path, name)),
      onRestored: (groupId) => dispatch({ type: "CLEAR_PENDING_RESTORE", groupId }),
    },
    onNewTab: (groupId) => onAsked?.("new note", groupId),
    onNewNoteInFolder: (folder) => onAsked?.("new note in folder", folder),
    onCreateTopic: () => onAsked?.("new topic", ""),
    onOpenBible: () => onAsked?.("Bible", ""),
    scripture: {
      state: new Scripture(),
      books: new Store([]),
      onOpenChapter() {},
      onOpenNote() {},
      onAddToTopic() {},
    },
    topics: {
      studyNotes: new Store({ noteIndex: null, topics: [], topicMembership: new Map() }),
      savedTexts: new Store(() => null),
      workspace,
      books: new Store([]),
      onOpenFile() {},
      onOpenVerse() {},
      onCreateNoteInTopic() {},
      onFindVerse() {},
    },
    atlas: { studyNotes: new Store({ noteIndex: null }), onOpenPlace() {} },
    ...({} as Pick<PaneInputs, "graph" | "canvas" | "searchGraphs" | "decks">), // these tests open none
  };
  return inputs;
}

function makeDisk(texts: Record<TabPath, string>): ConstructorParameters<typeof OpenNotes>[0] {
  return {
    async readFile(path) {
      const text = texts[path];
      if (text === undefined) throw new Error(`ENOENT: no such file or directory, open '${path}'`);
      return text;
    },
    lookAtFile: async (path) => ({ found: texts[path] ?? null, isOwn: true }),
    async writeFile(path, text) {
      texts[path] = text;
      return undefined;
    },
    writeLastWords: async () => null,
    forgetLastWords: async () => {},
    renameFile: async (path) => path,
    deleteFile: async () => {},
  };
}
