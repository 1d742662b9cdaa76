import type { Desktop } from "../types";
import { type ChromiumWindow, openChromiumWindow } from "./window";

/** The desktop as the machine's own browser and the system's opener can serve it. */
export function createChromiumDesktop(userDataFolder: string): Desktop {
  let window: ChromiumWindow | null = null;
  return {
    staysWithoutWindow: false,
    onActivate() {}, // without a window the program has ended, and the system calls nobody back
    async openWindow(options) {
      window = await openChromiumWindow(options, userDataFolder);
      return window;
    },
    async openExternal(url) {
      const { default: open } = await import("open");
      await open(url);
    },
    async writeClipboardText(text) {
      if (!window)
        throw new Error("Only Quillmarsh's own window can copy: please use the browser's");
      await window.copyText(text);
    },
  };
}
