import type { Desktop, DesktopWindow, WindowOptions } from "./types";

/** A desktop for tests. It shows nothing, and remembers what it was asked for. */
export interface FakeDesktop extends Desktop {
  windows: FakeWindow[];
  /** The addresses handed to the system. */
  openedAddresses: string[];
  clipboardText: string;
  /** Does what a click on the program's icon does on macOS. */
  activate(): void;
}

interface FakeWindow extends DesktopWindow {
  options: WindowOptions;
  timesFocused: number;
}

export function createFakeDesktop({ staysWithoutWindow = false } = {}): FakeDesktop {
  const activateHooks: (() => void)[] = [];
  const desktop: FakeDesktop = {
    windows: [],
    openedAddresses: [],
    clipboardText: "",
    activate() {
      for (const hook of activateHooks) hook();
    },
    staysWithoutWindow,
    onActivate(hook) {
      activateHooks.push(hook);
    },
    async openWindow(options) {
      let tellClosed = () => {};
      const window: FakeWindow = {
        options,
        timesFocused: 0,
        closed: new Promise((resolve) => {
          tellClosed = resolve;
        }),
        async focus() {
          window.timesFocused++;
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
  };
  return desktop;
}
