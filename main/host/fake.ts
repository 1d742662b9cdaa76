import { rm } from "node:fs/promises";
import type { MenuChoice, ShownMenu } from "./menu-bar";
import type { Desktop, DesktopWindow, WindowAction, WindowOptions } from "./types";

/** A desktop for tests. It shows nothing, and remembers what it was asked for. */
export interface FakeDesktop extends Desktop {
  windows: FakeWindow[];
  /** The addresses handed to the system. */
  openedAddresses: string[];
  clipboardText: string;
  /**
   * What the person chooses in the next dialogs: a path, several where files are asked for, or `null`
   * to cancel. With none left, every dialog is cancelled.
   */
  choices: (string | string[] | null)[];
  /** The dialogs that were shown, as they were asked for. */
  dialogs: object[];
  /** What the menu bar showed last, and what the person chooses there next. */
  menus: ShownMenu[];
  menuChoice: MenuChoice | null;
  /** What went to the trash. It is gone from the disk, as after the real one. */
  trashed: string[];
  revealed: string[];
  openedPaths: string[];
  /** Does what a click on the program's icon does on macOS. */
  activate(): void;
  /** Does what macOS does when the person opens a link or a file of the program. */
  openInput(input: string): void;
}

interface FakeWindow extends DesktopWindow {
  options: WindowOptions;
  timesFocused: number;
  /** What the menu has done with it. */
  performed: WindowAction[];
}

export function createFakeDesktop({ staysWithoutWindow = false } = {}): FakeDesktop {
  const activateHooks: (() => void)[] = [];
  const waitingInputs: string[] = [];
  let takeInput = (input: string): void => {
    waitingInputs.push(input);
  };
  const desktop: FakeDesktop = {
    windows: [],
    openedAddresses: [],
    clipboardText: "",
    choices: [],
    dialogs: [],
    menus: [],
    menuChoice: null,
    trashed: [],
    revealed: [],
    openedPaths: [],
    activate() {
      for (const hook of activateHooks) hook();
    },
    openInput(input) {
      takeInput(input);
    },
    staysWithoutWindow,
    onActivate(hook) {
      activateHooks.push(hook);
    },
    onOpenInput(hook) {
      takeInput = hook;
      waitingInputs.splice(0).forEach(hook);
    },
    async browserEngineVersion() {
      return "131.0";
    },
    async openWindow(options) {
      let tellClosed = () => {};
      const window: FakeWindow = {
        options,
        timesFocused: 0,
        performed: [],
        closed: new Promise((resolve) => {
          tellClosed = resolve;
        }),
        async focus() {
          window.timesFocused++;
        },
        async perform(action) {
          window.performed.push(action);
        },
        async close() {
          tellClosed();
        },
      };
      desktop.windows.push(window);
      return window;
    },
    async openExternal(url) {
      desktop.openedAddresses.push(url);
    },
    async writeClipboardText(text) {
      desktop.clipboardText = text;
    },
    async chooseFolder(options) {
      return choose(options)[0] ?? null;
    },
    async chooseFiles(options) {
      return choose(options);
    },
    async chooseSavePath(options) {
      return choose(options)[0] ?? null;
    },
    async chooseFromMenuBar(menus) {
      desktop.menus = menus;
      return desktop.menuChoice;
    },
    async moveToTrash(path) {
      await rm(path, { recursive: true }); // fails, like the real one, when nothing is there
      desktop.trashed.push(path);
    },
    async revealInFolder(path) {
      desktop.revealed.push(path);
    },
    async openPath(path) {
      desktop.openedPaths.push(path);
    },
  };
  function choose(options: object): string[] {
    desktop.dialogs.push(options);
    return [desktop.choices.shift() ?? []].flat();
  }
  return desktop;
}
