/*
 * Puts text on the clipboard when asked, through the desktop in use at that moment.
 */
import { desktop } from "../host/types";
import { createIpcHandler } from "./ipc";

export function registerClipboardHandlers(): void {
  createIpcHandler("clipboard:write-text", (_sender, text) => desktop().writeClipboardText(text));
}
