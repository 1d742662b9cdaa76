import type { Api } from "../../../shared/bridge-contract";
import type { NoteViews } from "../../note-pane/note-views";
import type { OpenNotes } from "../../notes/openNotes";
import { findGroup } from "../../workspace/tree";
import type { Workspace } from "../../workspace/workspace";
import type { Opening } from "../actions/opening";
import type { Study } from "../study/study";
import type { AppCommand } from "./app-command";

interface MenuDeps {
  menu: Pick<Api["menu"], "onCommand" | "setCommands">;
  commands: readonly AppCommand[];
  workspace: Workspace;
  study: Study;
  notes: Pick<OpenNotes, "flushSave">;
  opening: Pick<Opening, "handleCloseTab">;
  views: NoteViews;
}

/** Something of the menu that no command of the palette does. */
interface MenuCommand {
  action: () => unknown;
  /** Whether it would do something now. */
  canRun: () => boolean;
}

/** What the menu calls otherwise than the palette. */
const ALIASES: Record<string, string> = {
  "app:open-preferences": "app:open-settings",
  "vault:toggle-sidebar-left": "view:toggle-left-sidebar",
  "vault:toggle-sidebar-right": "view:toggle-right-sidebar",
};

/** Has the menu run the window's commands, and tells it which there are. Returns the way to end it. */
export function connectMenu(deps: MenuDeps): () => void {
  const { menu, commands, workspace, study, views } = deps;
  const ownCommands = createMenuCommands(deps);

  function run(id: string): void {
    const commandId = ALIASES[id] ?? id;
    const command = ownCommands.get(id) ?? commands.find(({ id }) => id === commandId);
    void command?.action();
  }

  /** Names all that would do something; the palette's commands need a study. */
  function nameCommands(): void {
    const ids = study.getState().root ? commands.map(({ id }) => id) : [];
    const aliases = Object.keys(ALIASES).filter((id) => ids.includes(ALIASES[id] as string));
    const own = Array.from(ownCommands).filter(([, { canRun }]) => canRun());
    menu.setCommands([...ids, ...aliases, ...own.map(([id]) => id)]);
  }

  nameCommands();
  const endings = [
    menu.onCommand(run),
    ...[study, workspace, views.editors].map((store) => store.subscribe(nameCommands)),
  ];
  return () => {
    for (const end of endings) end();
  };
}

function createMenuCommands(deps: MenuDeps): Map<string, MenuCommand> {
  const { workspace, study, notes, opening, views } = deps;
  const isStudyOpen = () => study.getState().root !== null;
  const focusedGroup = () => {
    const { root, activeGroupId } = workspace.getState();
    return findGroup(root, activeGroupId);
  };
  const focusedEditor = () => views.editorOf(workspace.getState().activeGroupId);
  const search: MenuCommand = {
    action: () => focusedEditor()?.openSearch(),
    canRun: () => focusedEditor() !== null,
  };

  return new Map<string, MenuCommand>([
    ["vault:open-folder", { action: study.handlePick, canRun: () => !study.getState().isBusy }],
    ["vault:save", { action: notes.flushSave, canRun: isStudyOpen }],
    [
      "vault:close-tab",
      {
        action() {
          const { id, activeTab, pinned } = focusedGroup() ?? {};
          if (!id || !activeTab || pinned?.includes(activeTab)) return;
          return opening.handleCloseTab(id, activeTab);
        },
        canRun() {
          const { activeTab, pinned } = focusedGroup() ?? {};
          return Boolean(activeTab && !pinned?.includes(activeTab));
        },
      },
    ],
    ["edit:find", search],
    ["edit:replace", search],
    ["vault:toggle-reading-view", { action: views.handleToggleReading, canRun: isStudyOpen }],
  ]);
}
