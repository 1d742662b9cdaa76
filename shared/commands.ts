import { readHotkey } from "./hotkeys";
import type { KeyPress } from "./key-press";
import type { HotkeyMap } from "./settings";

/**
 * Something that the window can be asked to do by its name, however it is asked: from the palette,
 * the menu bar, by a key or from a note.
 */
export interface Command {
  /** An area and a verb. What the command does stands in the window under the same id. */
  id: string;
  name: string;
  /** One sentence below the name. */
  description?: string;
  /** Its group in the palette, which doesn't list a command without one. */
  category?: CommandCategory;
  /** What the menu bar calls it, if not by its name. */
  menuLabel?: string;
  /** Whether the editor's slash menu offers it, too. */
  slash?: boolean;
  /** Such as "Mod+Shift+G". Where several commands have the same, the upper one that can act has it. */
  hotkey?: string;
  /** By which the settings know its hotkey. It never changes, as it stands in people's files. */
  hotkeyId?: string;
}

/** What the menu bar asks a page for: the commands that can run now, and the person's hotkeys. */
export type MenuCommands = [ids: string[], hotkeys: HotkeyMap];

type CommandCategory =
  | "Navigate"
  | "File"
  | "Insert"
  | "Format"
  | "View"
  | "Topics"
  | "App"
  | "Library"
  | "Study"
  | "Note";

/** Every command, in the order of the palette. */
const TABLE = [
  {
    id: "palette:open",
    name: "Open command palette",
    hotkey: "Mod+P",
    hotkeyId: "palette:open",
  },
  {
    id: "palette:quick-switcher",
    name: "Open quick switcher",
    category: "Navigate",
    hotkey: "Mod+O",
    hotkeyId: "vault:quick-switcher",
  },
  { id: "navigate:back", name: "Back", hotkey: "Mod+[" },
  { id: "navigate:forward", name: "Forward", hotkey: "Mod+]" },
  {
    id: "vault:new-note",
    name: "Create new note",
    category: "File",
    menuLabel: "New Note",
    hotkey: "Mod+N",
    hotkeyId: "vault:new-note",
  },
  {
    id: "vault:new-from-template",
    name: "Insert template…",
    category: "Insert",
    slash: true,
    hotkey: "Mod+Shift+N",
  },
  { id: "vault:open-folder", name: "Open Folder…", hotkey: "Mod+O" },
  { id: "vault:save", name: "Save", hotkey: "Mod+S" },
  { id: "vault:close-tab", name: "Close Tab", hotkey: "Mod+W" },
  { id: "edit:find", name: "Find", hotkey: "Mod+F" },
  { id: "edit:replace", name: "Replace", hotkey: "Mod+Shift+H" },
  { id: "vault:new-folder", name: "Create new folder", category: "File" },
  {
    id: "vault:new-canvas",
    name: "Create new canvas",
    description: "Open a blank Excalidraw whiteboard for sermons, verse layouts and diagrams.",
    category: "File",
  },
  {
    id: "canvas:insert-note-card",
    name: "Insert note card on canvas",
    description: "Pick a note and drop it as a card on the active canvas.",
    category: "Insert",
  },
  {
    id: "view:open-maps",
    name: "Open atlas",
    description: "Open the biblical-world map in a dedicated view.",
    category: "View",
  },
  {
    id: "canvas:insert-image",
    name: "Insert image on canvas",
    description: "Pick a vault image (or import one) and drop it on the active canvas.",
    category: "Insert",
  },
  {
    id: "topics:reconcile",
    name: "Reconcile topics (fix filename + frontmatter drift)",
    category: "Topics",
  },
  { id: "view:cycle-mode", name: "Next view of the note", hotkey: "Mod+E" },
  { id: "vault:toggle-reading-view", name: "Toggle Reading View", hotkey: "Mod+E" },
  { id: "view:toggle-source", name: "Toggle source mode", category: "View" },
  { id: "view:mindmap", name: "View note as mind map", category: "View" },
  { id: "view:reading", name: "View note in reading mode", category: "View" },
  {
    id: "view:slides",
    name: "View note as slides",
    description:
      "Preview the note as a deck; headings become slides, verse quotes become verse slides.",
    category: "View",
  },
  {
    id: "slides:export-pptx",
    name: "Export slides to PowerPoint (.pptx)",
    description: "Build a .pptx from the active note and save it via the system dialog.",
    category: "View",
  },
  {
    id: "slides:compose-deck",
    name: "Create slide deck from selected notes…",
    description:
      "Pick notes across any topic or folder; they combine into one deck in selection order.",
    category: "View",
  },
  { id: "view:live", name: "View note in live preview", category: "View" },
  {
    id: "view:toggle-left-sidebar",
    name: "Toggle left sidebar",
    category: "View",
    menuLabel: "Toggle Left Sidebar",
    hotkey: "Mod+\\",
    hotkeyId: "sidebar:toggle-left",
  },
  {
    id: "view:toggle-right-sidebar",
    name: "Toggle right sidebar",
    category: "View",
    menuLabel: "Toggle Right Sidebar",
    hotkey: "Mod+Shift+\\",
    hotkeyId: "sidebar:toggle-right",
  },
  {
    id: "view:open-graph",
    name: "Open graph view",
    category: "View",
    menuLabel: "Open Graph View",
    hotkey: "Mod+Shift+G",
  },
  {
    id: "view:open-heatmap",
    name: "Open canon heatmap",
    category: "View",
    menuLabel: "Open Canon Heatmap",
  },
  {
    id: "view:open-bible",
    name: "Open Bible (continue reading)",
    category: "View",
    menuLabel: "Open Bible",
    hotkey: "Mod+Shift+B",
  },
  { id: "view:open-reader-side-by-side", name: "Open reader side-by-side", category: "View" },
  { id: "view:show-topics", name: "Show notes", category: "View" },
  { id: "view:show-bible", name: "Show Bible verses", category: "View" },
  { id: "view:show-canvases", name: "Show canvases", category: "View" },
  { id: "view:show-search", name: "Show search panel", category: "View" },
  { id: "view:show-ai", name: "Show AI assistant", category: "View" },
  {
    id: "app:open-settings",
    name: "Open settings",
    category: "App",
    menuLabel: "Preferences…",
    hotkey: "Mod+,",
  },
  {
    id: "app:open-help",
    name: "Open help & guide",
    description: "Browse the knowledge base and getting-started articles",
    category: "App",
    menuLabel: "Documentation",
  },
  { id: "app:send-feedback", name: "Report Issue" },
  {
    id: "library:browse",
    name: "Browse resource library…",
    description: "Download Bibles, writings, and reference works",
    category: "Library",
    menuLabel: "Browse Library…",
    hotkey: "Mod+Shift+L",
  },
  {
    id: "library:open-installed",
    name: "Show installed resources",
    category: "Library",
    menuLabel: "Installed Resources",
  },
  {
    id: "library:check-updates",
    name: "Check for resource updates",
    category: "Library",
    menuLabel: "Check for Updates",
  },
  { id: "study:close", name: "Close study", category: "Study" },
  { id: "navigate:random-note", name: "Open random note", category: "Navigate" },
  {
    id: "note-composer:extract-selection",
    name: "Move selection to new note",
    category: "Note",
  },
  { id: "note-composer:merge-note", name: "Insert another note here", category: "Note" },
] as const satisfies readonly Command[];

export type CommandId = (typeof TABLE)[number]["id"];

export const COMMANDS: readonly (Command & { id: CommandId })[] = TABLE;

export function getCommand(id: CommandId): Command {
  return COMMANDS.find((command) => command.id === id) as Command;
}

/** The command that a hotkey runs: `null` while none that has it can act. */
export function findByHotkey(hotkey: string, canRun: (id: CommandId) => boolean): CommandId | null {
  return COMMANDS.find((command) => command.hotkey === hotkey && canRun(command.id))?.id ?? null;
}

/** The command that a press runs. On macOS it makes no difference whether Option is held, too. */
export function findByPress(
  press: KeyPress,
  isMac: boolean,
  canRun: (id: CommandId) => boolean,
): CommandId | null {
  return findByHotkey(readHotkey(press, isMac).replace("Alt+", ""), canRun);
}
