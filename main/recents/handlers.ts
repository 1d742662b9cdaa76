/*
 * Connects the window's two recents channels to the serial queue behind the list, and lets
 * quitting wait until that queue has settled.
 */
import { createIpcHandler } from "../frame/ipc";
import { finishBeforeQuit } from "../frame/quitting";
import { readRecents, recentsSettled, writeRecents } from "./recent-studies";

export function registerRecentsHandlers(): void {
  createIpcHandler("recents:read", () => readRecents());
  createIpcHandler("recents:write", (_sender, value) => writeRecents(value));
  finishBeforeQuit("recents", recentsSettled);
}
