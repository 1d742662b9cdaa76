import type { WindowAction } from "../types";
import type { DevTools } from "./dev-tools";
import type { Page } from "./page-guard";

const IS_MAC = process.platform === "darwin";
const ALT = 1;
const SHIFT = 8;
const MODIFIER = IS_MAC ? 4 : 2; // Command or Control

/** A key that a person would press for the same. */
interface ActionKey {
  key: string;
  code: string;
  keyCode: number;
  modifiers: number;
  /** The browser's name for what happens in a field. The note editor hears the key itself. */
  editing?: string;
  /** The key's number on macOS. With it the press also reaches the browser's own commands. */
  macCode?: number;
}

const letter = (key: string, modifiers = MODIFIER) => ({
  key,
  code: `Key${key.toUpperCase()}`,
  keyCode: key.toUpperCase().charCodeAt(0),
  modifiers,
});

const KEYS: Partial<Record<WindowAction, ActionKey>> = {
  undo: { ...letter("z"), editing: "Undo" },
  redo: { ...letter("Z", MODIFIER | SHIFT), editing: "Redo" },
  cut: { ...letter("x"), editing: "Cut" },
  copy: { ...letter("c"), editing: "Copy" },
  paste: { ...letter("v"), editing: "Paste" },
  "paste-plain": { ...letter("V", MODIFIER | SHIFT), editing: "PasteAndMatchStyle" },
  delete: { key: "Delete", code: "Delete", keyCode: 46, modifiers: 0, editing: "DeleteForward" },
  "select-all": { ...letter("a"), editing: "SelectAll" },
  "zoom-in": { key: "=", code: "Equal", keyCode: 187, modifiers: MODIFIER, macCode: 24 },
  "zoom-out": { key: "-", code: "Minus", keyCode: 189, modifiers: MODIFIER, macCode: 27 },
  "actual-size": { key: "0", code: "Digit0", keyCode: 48, modifiers: MODIFIER, macCode: 29 },
  "developer-tools": { ...letter("I", MODIFIER | (IS_MAC ? ALT : SHIFT)), macCode: 34 },
};

/** Does what a menu offers for the window, as the person would do it. */
export function createPerform(devTools: DevTools, page: Page) {
  const { targetId, sessionId } = page;

  function press({ editing, keyCode, macCode, ...key }: ActionKey): void {
    const event = {
      ...key,
      windowsVirtualKeyCode: keyCode,
      nativeVirtualKeyCode: IS_MAC ? macCode : keyCode,
      commands: editing ? [editing] : [],
    };
    devTools.tell("Input.dispatchKeyEvent", { type: "rawKeyDown", ...event }, sessionId);
    devTools.tell("Input.dispatchKeyEvent", { type: "keyUp", ...event, commands: [] }, sessionId);
  }

  /** Changes the window's state, or takes it back where it is so already. */
  async function toggleState(state: "fullscreen" | "maximized" | "minimized"): Promise<void> {
    type Found = { windowId: number; bounds: { windowState: string } };
    const found = await devTools
      .send<Found>("Browser.getWindowForTarget", { targetId })
      .catch(() => null);
    if (!found) return; // it has closed
    const { windowId, bounds } = found;
    const change = (windowState: string) =>
      devTools.tell("Browser.setWindowBounds", { windowId, bounds: { windowState } });
    const isSo = bounds.windowState === state;
    // The full screen can only be left for "normal", which makes a maximised window maximised again.
    if (isSo || bounds.windowState === "fullscreen") change("normal");
    if (!isSo) change(state);
  }

  return async (action: WindowAction): Promise<void> => {
    const key = KEYS[action];
    if (key) return press(key);
    switch (action) {
      case "full-screen":
        return toggleState("fullscreen");
      case "maximize":
        return toggleState("maximized");
      case "minimize":
        return toggleState("minimized");
      case "close":
        return devTools.tell("Page.close", {}, sessionId);
      case "focus":
        return devTools.tell("Page.bringToFront", {}, sessionId);
      case "reload":
        return devTools.tell("Page.reload", {}, sessionId);
    }
  };
}
