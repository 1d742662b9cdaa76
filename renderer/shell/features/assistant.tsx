import { useSyncExternalStore } from "react";
import type { BibleBook, TranslationInfo } from "../../../shared/bible/records";
import type { Api } from "../../../shared/bridge-contract";
import { basename } from "../../../shared/paths";
import type { AiPanelProps } from "../../assistant/AiPanel";
import { createNoteAppender } from "../../assistant/append-to-note";
import { Chat } from "../../assistant/chat";
import { LocalEngineStore } from "../../assistant/local-engine";
import { readChosenModel } from "../../assistant/models";
import { createNoteInsertionService } from "../../assistant/note-insertion";
import type { NoteViews } from "../../note-pane/note-views";
import type { OpenNotes } from "../../notes/open-notes";
import { currentSettings } from "../../stores/settings";
import { Store, useStore } from "../../stores/store";
import { copyToClipboard } from "../../ui/clipboard";
import { holdLetters } from "../../ui/held-letters";
import { loadLate } from "../../ui/load-late";
import { isGraphPath, isSpecialPath } from "../../workspace/tab-paths";
import type { Workspace } from "../../workspace/workspace";
import type { Commands } from "../commands/commands";
import { chooseRightSidebar, rightSidebarMode } from "../layout/columns";
import type { Study } from "../study/study";
import type { StudyNotes } from "../study/study-notes";

interface AssistantDeps {
  backEnd: Pick<Api, "ai" | "bible" | "llama" | "study">;
  workspace: Workspace;
  study: Study;
  notes: OpenNotes;
  studyNotes: StudyNotes;
  views: NoteViews;
  /** The book table, empty until it has been read. */
  books: Store<readonly BibleBook[]>;
  commands: Pick<Commands, "canRun" | "run">;
}

/** The assistant's two chats, and the right column's panel that shows them. */
export function createAssistant(deps: AssistantDeps) {
  const { backEnd, workspace, study, notes, studyNotes, views } = deps;
  const engine = new LocalEngineStore(backEnd.llama);
  const translations = new Store<readonly TranslationInfo[]>([]);
  const wantsFocus = new Store(false);
  const appender = createNoteAppender({
    notes,
    files: backEnd.study,
    onWritten(path) {
      notes.fileChanged(path);
      studyNotes.noteChanged(path);
    },
  });
  const getEditor = () => views.editorOf(workspace.getState().activeGroupId);

  function makeChat(inGraphView: boolean): Chat {
    return new Chat({
      backEnd: backEnd.ai,
      getModel: () => readChosenModel(currentSettings(), engine.getState()),
      getSurroundings() {
        const path = workspace.focusedPath();
        const note = path === null || inGraphView ? null : notes.find(path);
        return {
          studyRoot: study.getState().root?.path ?? null,
          note,
          cursor: note && (getEditor()?.getCursorContext() ?? null),
          inGraphView,
          translations: translations.getState(),
          activeTranslation: currentSettings().defaultBibleTranslation,
        };
      },
      saveTyped: notes.flushSave,
      appendToNote: appender.appendToOpenNote,
      nextFrame: (callback) => requestAnimationFrame(callback),
    });
  }
  /** One beside notes, one beside the graph. */
  const chatStateStore = { notes: makeChat(false), graph: makeChat(true) };

  let translationRequests = 0;
  async function loadTranslations(): Promise<void> {
    const request = ++translationRequests;
    const all = await backEnd.bible.listTranslations().catch(() => null);
    if (!all || request !== translationRequests) return;
    translations.setState(all.filter(({ ready }) => ready));
  }

  function handleShowAi(): void {
    workspace.dispatch({ type: "SET_RIGHT_SIDEBAR", open: true });
    rightSidebarMode.setState("ai here");
    holdLetters();
    wantsFocus.setState(true);
  }

  /** Whether a tab is being opened at the assistant's wish. */
  let isOpening = false;
  /** Gives a chapter that gets the focus its own sidebar, unless the assistant has opened it. */
  function followFocus(): () => void {
    let path = workspace.focusedPath();
    return workspace.subscribe(() => {
      if (workspace.focusedPath() === path) return;
      path = workspace.focusedPath();
      if (rightSidebarMode.getState() === "note") return;
      rightSidebarMode.setState(isOpening ? "ai here" : "ai");
    });
  }

  return {
    /** Makes the chats hear of their answers, and the panel of the focus. Returns the way to end it. */
    follow(): () => void {
      const endings = [
        followFocus(),
        backEnd.ai.onEvent((event) => {
          for (const chat of Object.values(chatStateStore)) chat.hear(event);
        }),
      ];
      return () => {
        for (const end of endings) end();
      };
    },
    /** Opens a tab at the assistant's wish, which stays beside it. */
    async openBeside(open: () => Promise<void>): Promise<void> {
      isOpening = true;
      await open().finally(() => {
        isOpening = false;
      });
    },
    /** Whether the answers of a conversation are for one of the chats. */
    isOwnChat: (conversationId: string): boolean =>
      Object.values(chatStateStore).some(
        (chat) => chat.getState().conversationId === conversationId,
      ),
    handleShowAi,
    handleToggleAi(): void {
      const { rightSidebarOpen } = workspace.getState();
      const shown = chooseRightSidebar(workspace.focusedPath(), rightSidebarMode.getState());
      if (rightSidebarOpen && shown === "ai") rightSidebarMode.setState("note");
      else handleShowAi();
    },
    sidebar: (
      <AssistantSidebar
        {...{ workspace, chatStateStore, engine, translations, wantsFocus }}
        books={deps.books}
        commands={deps.commands}
        loadTranslations={() => void loadTranslations()}
        noteActions={createNoteInsertionService({
          getEditor,
          getActivePath: workspace.focusedPath,
          appendToNote: appender.appendToNote,
          copyText: copyToClipboard,
        })}
      />
    ),
  };
}

const AiPanel = loadLate(() => import("../../assistant/AiPanel").then((module) => module.AiPanel));

interface AssistantSidebarProps
  extends Pick<AssistantDeps, "workspace" | "books" | "commands">,
    Omit<AiPanelProps, "chat" | "books" | "noteName" | "inGraphView" | "onOpenSettings"> {
  chatStateStore: Record<"notes" | "graph", Chat>;
}

function AssistantSidebar(props: AssistantSidebarProps) {
  const { workspace, chatStateStore, books, commands, ...panel } = props;
  const path = useSyncExternalStore(workspace.subscribe, workspace.focusedPath);
  const bookTable = useStore(books);
  const inGraphView = isGraphPath(path);
  const slot = inGraphView ? "graph" : "notes";
  const canOpenSettings = commands.canRun("app:open-settings");
  return (
    <AiPanel
      {...panel}
      key={slot}
      chat={chatStateStore[slot]}
      books={bookTable}
      noteName={path === null || isSpecialPath(path) ? null : basename(path)}
      inGraphView={inGraphView}
      onOpenSettings={canOpenSettings ? () => commands.run("app:open-settings") : undefined}
    />
  );
}
