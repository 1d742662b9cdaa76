import type { ContextMenuItem } from "../ui/context-menu/items";

/** What a row's menu can do with a file or a folder, by its path. */
export interface FileActions {
  onOpenInNewTab: (path: string) => void;
  onOpenToRight: (path: string) => void;
  onDuplicate: (path: string) => void;
  onCopyPath: (path: string) => void;
  onOpenInDefaultApp: (path: string) => void;
  onRevealInFolder: (path: string) => void;
  onRename: (path: string) => void;
  onDelete: (path: string) => void;
  onNewNoteInFolder: (folderPath: string) => void;
  onNewFolderInFolder: (folderPath: string) => void;
  onRenameFolder: (folderPath: string) => void;
}

/** The menu of a note, wherever a list shows it. */
export function noteMenu(path: string, actions: FileActions): ContextMenuItem[] {
  const separator = { kind: "separator" } as const;
  return [
    { label: "Open in new tab", onSelect: () => actions.onOpenInNewTab(path) },
    { label: "Open to the right", onSelect: () => actions.onOpenToRight(path) },
    separator,
    { label: "Duplicate", onSelect: () => actions.onDuplicate(path) },
    separator,
    { label: "Copy path", onSelect: () => actions.onCopyPath(path) },
    separator,
    { label: "Open in default app", onSelect: () => actions.onOpenInDefaultApp(path) },
    { label: "Reveal in Finder", onSelect: () => actions.onRevealInFolder(path) },
    separator,
    { label: "Rename…", onSelect: () => actions.onRename(path) },
    { label: "Delete", kind: "danger", onSelect: () => actions.onDelete(path) },
  ];
}
