import { drawInPage } from "../../frame/windows";
import type { Draw } from "../drawing";
import { createFileDialogs } from "../file-dialogs/file-dialogs";
import type { MenuChoice } from "../menu-bar";
import { moveToTrash, openPath, revealInFolder } from "../system-files";
import type { Desktop } from "../types";
import { type ChromiumWindow, openChromiumWindow } from "./window";

/** The desktop as the machine's own browser and the system's opener can serve it. */
export function createChromiumDesktop(userDataFolder: string): Desktop {
  let window: ChromiumWindow | null = null;
  let opening: Promise<ChromiumWindow> | undefined;
  let isDrawing = false;
  const draw: Draw = async (drawing, questions) => {
    if (isDrawing) throw new Error("Please answer the dialog that is open first");
    isDrawing = true;
    try {
      const draw = window?.draw ?? drawInPage; // the page may be open in any other browser
      return await draw(drawing, questions);
    } finally {
      isDrawing = false;
    }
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
    async chooseFromMenuBar(menus) {
      if (isDrawing) return null; // Alt was pressed again before it showed
      const choice = await draw({ kind: "menu-bar", title: "Menu bar", menus }, {});
      return choice as MenuChoice | null;
    },
    moveToTrash,
    revealInFolder,
    openPath,
  };
}
