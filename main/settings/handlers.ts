/*
 * Connects the settings store to the window's two requests, and hands over the chain's pending
 * changes as work to finish before quitting.
 */
import { createIpcHandler } from "../frame/ipc";
import { finishBeforeQuit } from "../frame/quitting";
import { readSettingsToChange, settingsChain, writeSettingsFromRenderer } from "./store";

export function registerSettingsHandlers(): void {
  finishBeforeQuit("settings", () => settingsChain.settled());
  // Takes the read that can fail: the window sends its whole record back, so defaults given for an
  // unreadable file could replace it.
  createIpcHandler("settings:read", () => readSettingsToChange());
  createIpcHandler("settings:write", (_sender, value) => writeSettingsFromRenderer(value));
}
