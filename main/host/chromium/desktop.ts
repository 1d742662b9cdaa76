import { drawInPage } from "../../frame/windows";
import type { Draw } from "../drawing";
import { createFileDialogs } from "../file-dialogs/file-dialogs";
import { createMenuBar } from "../menu-bar";
import { moveToTrash, openPath, revealInFolder } from "../system-files";
import type { Desktop } from "../types";
import { type ChromiumWindow, openChromiumWindow } from "./window";

/** The desktop as the machine's own browser and the system's opener can serve it. */
export function createChromiumDesktop(userDataFolder: string): Desktop {
  let window: ChromiumWindow | null = null;
  let opening: Promise<ChromiumWindow> | undefined;
  const draw: Draw = (drawing, questions) => {
    const draw = window?.draw ?? drawInPage; // the page may be open in any other browser
    return draw(drawing, questions);
  };
  return {
    staysWithoutWindow: false,
    onActivate() {}, // without a window the program has ended, and the system calls nobody back
    onOpenInput() {}, // macOS hands them to application bundles alone
    async browserEngineVersion() {
      const window = await opening?.catch(() => null); // the page may ask before it stands
      return window?.getBrowserVersion() ?? "";
    },
    async openWindow(options) {
      opening = openChromiumWindow(options, userDataFolder);
      window = await opening;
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
    ...createFileDialogs(draw),
    ...createMenuBar(draw),
    moveToTrash,
    revealInFolder,
    openPath,
  };
}
