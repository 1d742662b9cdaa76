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
  /** Resolves when the window stands, and fails with a reason when there can be none. */
  openWindow(options: WindowOptions): Promise<DesktopWindow>;
  /** Opens an address with the program that the system has for it. */
  openExternal(url: string): Promise<void>;
  /** Resolves once the system's clipboard holds the text. */
  writeClipboardText(text: string): Promise<void>;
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
  /** Closes the window without asking the page. Resolves when nothing of it runs any more. */
  close(): Promise<void>;
}

let current: Desktop | null = null;

export function setDesktop(desktop: Desktop): void {
  current = desktop;
}

export function desktop(): Desktop {
  if (!current) throw new Error("There is no desktop yet");
  return current;
}
