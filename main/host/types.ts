import type { DialogFilter } from "../../shared/study";
import type { MenuChoice, ShownMenu } from "./menu-bar";

/**
 * What the back end needs of the desktop around it. `chromium/` serves it with the browser that the
 * machine has; `fake.ts` stands in for it in tests.
 */
export interface Desktop {
  /**
   * Whether the program lives on when its last window has closed, as is the custom on macOS. The
   * person then calls it back through the dock.
   */
  staysWithoutWindow: boolean;
  /** Runs `hook` whenever the person calls the program back. */
  onActivate(hook: () => void): void;
  /**
   * Runs `hook` with each link, and each file's path, that the system hands to the running program.
   * What came before there was a hook waits for it. macOS does this; others start the program once
   * more, with the same as its arguments.
   */
  onOpenInput(hook: (input: string) => void): void;
  /** Resolves when the window stands, and fails with a reason when there can be none. */
  openWindow(options: WindowOptions): Promise<DesktopWindow>;
  /** The version of what draws the window; empty when the page is in another browser. */
  browserEngineVersion(): Promise<string>;
  /** Opens an address with the program that the system has for it. */
  openExternal(url: string): Promise<void>;
  /** Resolves once the system's clipboard holds the text. */
  writeClipboardText(text: string): Promise<void>;

  // One dialog shows at a time: a second one fails.
  /**
   * Asks for one folder, which may be made on the way: with a `proposedName` the dialog begins with
   * that. `null` when the person cancels.
   */
  chooseFolder(options: { title: string; proposedName: string }): Promise<string | null>;
  /** Asks for existing files; an empty list when the person cancels. */
  chooseFiles(options: { title: string; filters: DialogFilter[] }): Promise<string[]>;
  /** Asks where to save, and before a file is replaced. `null` when the person cancels. */
  chooseSavePath(options: SaveDialogOptions): Promise<string | null>;

  /** Shows the menu bar over the page until the person has chosen; `null` when they leave it. */
  chooseFromMenuBar(menus: ShownMenu[]): Promise<MenuChoice | null>;

  /** Fails, and deletes nothing, when the system's trash can't take the file or folder. */
  moveToTrash(path: string): Promise<void>;
  /** Shows the file selected in the system's file manager. */
  revealInFolder(path: string): Promise<void>;
  /** Opens a file with its usual program. Fails when there is none. */
  openPath(path: string): Promise<void>;
}

export interface SaveDialogOptions {
  title: string;
  defaultFileName: string;
  filters: DialogFilter[];
}

export interface WindowOptions {
  /** The program's page, the only one that the window ever shows. */
  address: string;
  /** Lets the page be heard by the back end. The window hands it to this page alone. */
  key: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Set when the page was served elsewhere before: its local storage comes along. */
  earlier: EarlierAddress | null;
  /** The page wanted to go to another address, or to open a window there. Neither has happened. */
  onLeave(url: string): void;
}

/** Where the page was served before. The browser keeps its local storage under that address. */
export interface EarlierAddress {
  origin: string;
  /** The page has the storage at its new address. */
  onStorageMoved(): void;
}

export interface DesktopWindow {
  /** Resolves when the window has gone, by whatever hand. */
  closed: Promise<void>;
  /** Brings the window to the front, also when it is minimised. */
  focus(): Promise<void>;
  /** Does one of the things that programs offer in their menus. Nothing when the window has gone. */
  perform(action: WindowAction): Promise<void>;
  /** Closes the window without asking the page. Resolves when nothing of it runs any more. */
  close(): Promise<void>;
}

export type WindowAction =
  /** These act on what has the focus in the page. */
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "paste-plain"
  | "delete"
  | "select-all"
  | "zoom-in"
  | "zoom-out"
  | "actual-size"
  | "reload"
  | "developer-tools"
  /** These two go back, too. */
  | "full-screen"
  | "maximize"
  | "minimize"
  | "focus"
  /** As the window's own button does: the page sends its last words. */
  | "close";

let current: Desktop | null = null;

export function setDesktop(desktop: Desktop): void {
  current = desktop;
}

export function desktop(): Desktop {
  if (!current) throw new Error("There is no desktop yet");
  return current;
}
