import { useState } from "react";
import type { StudyTreeNode } from "../../../shared/study";
import { Dialogs } from "../../dialogs/dialogs";
import type { AppCommand } from "../../ui/app-command";
import { useContextMenu } from "../../ui/context-menu/useContextMenu";
import { createCommands } from "../commands/commands";
import { useGlobalShortcuts } from "../commands/useGlobalShortcuts";
import { DialogHost } from "./DialogHost";

interface DialogStageProps {
  fileCount: number;
  onDone?: (what: string) => void;
}

/** A note to type in, with all that can open above it, for the tests of the dialogs. */
export function DialogStage({ fileCount, onDone }: DialogStageProps) {
  const [dialogs] = useState(() => new Dialogs());
  const [shortcuts] = useState(() =>
    createCommands(
      {
        "palette:open": { run: dialogs.openPalette },
        "palette:quick-switcher": { run: dialogs.openSwitcher },
      },
      () => true,
    ),
  );
  const [studyRoot] = useState(() => makeStudy(fileCount));
  const menu = useContextMenu([{ label: "Copy", onSelect: () => onDone?.("copied") }]);
  const commands: AppCommand[] = [
    {
      id: "palette:quick-switcher",
      name: "Open quick switcher",
      category: "Navigate",
      hotkey: "Mod+O",
      action: dialogs.openSwitcher,
    },
    {
      id: "topic:new",
      name: "Create new topic",
      description: "Ask for a name",
      category: "Topics",
      action: async () => {
        const question = { title: "Create new topic", placeholder: "Topic name" };
        onDone?.(`named ${await dialogs.name.ask(question)}`);
      },
    },
    {
      id: "note:delete",
      name: "Delete the note",
      category: "File",
      action: async () => {
        const question = 'Move "Psalm 23.md" to the system trash?';
        const answer = await dialogs.confirmation.ask({ question, agreeLabel: "Move to trash" });
        onDone?.(`agreed: ${answer}`);
      },
    },
    {
      id: "test:link",
      name: "Link",
      category: "Insert",
      action: async () => onDone?.(`links ${await dialogs.linkTarget.ask(true)}`),
    },
    {
      id: "test:pick",
      name: "Pick another note",
      category: "Insert",
      action: async () => {
        const note = await dialogs.note.ask({ except: "/study/Psalm 1.md" });
        onDone?.(`takes ${note?.path}`);
      },
    },
    {
      id: "test:fail",
      name: "Fail",
      category: "App",
      action: () => Promise.reject(new Error("It fails")),
    },
  ];
  useGlobalShortcuts(shortcuts);

  return (
    <>
      <textarea
        aria-label="Note"
        style={{ width: "100%", height: "100%" }}
        onContextMenu={(event) => {
          event.preventDefault();
          menu.open(event.clientX, event.clientY);
        }}
      />
      {menu.portal}
      <DialogHost
        dialogs={dialogs}
        commands={commands}
        studyRoot={studyRoot}
        onOpenFile={(path) => onDone?.(`opened ${path}`)}
        onRemovePack={async () => {}}
        onCreateFromTemplate={async ({ filename }) => onDone?.(`created ${filename}`)}
      />
    </>
  );
}

function makeStudy(fileCount: number): StudyTreeNode {
  const children = Array.from({ length: fileCount }, (_, i): StudyTreeNode => {
    const name = `Psalm ${i + 1}.md`;
    return { kind: "file", name, path: `/study/${name}`, createdAt: 0 };
  });
  return { kind: "dir", name: "study", path: "/study", createdAt: 0, children };
}
