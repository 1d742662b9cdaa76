import { type DesktopWindow, desktop, type WindowOptions } from "../host/types";
import { installAppMenu } from "../menu/app-menu";
import { openExternalLink } from "./external-links";
import { reportAllWindowsClosed } from "./windows";

/** Where the window finds the program's page, and what goes along. */
type MainPage = Pick<WindowOptions, "address" | "key" | "earlier">;

let mainWindow: DesktopWindow | null = null;

/**
 * Opens the main window. Once it has closed, `quit` ends the program; where programs live on without
 * a window, the person can call for a new one instead.
 */
export async function openMainWindow(page: MainPage, quit: () => void): Promise<void> {
  let isOpening = false; // people click twice
  desktop().onActivate(async () => {
    if (mainWindow || isOpening) return;
    isOpening = true;
    await createWindow({ ...page, earlier: null }, quit).finally(() => {
      isOpening = false;
    });
  });
  await createWindow(page, quit);
}

async function createWindow(page: MainPage, quit: () => void): Promise<void> {
  const window = await desktop().openWindow({
    ...page,
    width: 1280,
    height: 820,
    minWidth: 720,
    minHeight: 480,
    onLeave: (url) => void openExternalLink(url),
  });
  mainWindow = window;
  installAppMenu(window);
  void window.closed.then(async () => {
    await reportAllWindowsClosed();
    if (!desktop().staysWithoutWindow) return quit();
    await closeMainWindow();
  });
}

/** Brings the main window to the front, if there is one. */
export async function focusMainWindow(): Promise<void> {
  await mainWindow?.focus();
}

/** Closes the main window without asking its page, and ends what has drawn it. */
export async function closeMainWindow(): Promise<void> {
  await mainWindow?.close();
  mainWindow = null;
}
