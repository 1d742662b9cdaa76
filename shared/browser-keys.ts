import { readHotkey } from "./hotkeys";
import type { KeyPress } from "./key-press";

/**
 * The host leaves this item in the session storage of its own window, where the browser's commands
 * have no place: they would open a second window, reload the page or close the program.
 */
export const OWN_WINDOW_ITEM = "quillmarsh:own-window";

/** Signs and letters with the system's modifier, function keys, and what opens a window by itself. */
const BROWSER_COMMAND_RE =
  /^Mod\+(Alt\+)?(Shift\+)?\S$|F\d+$|^Mod\+Shift\+Delete$|^Shift\+Escape$|^Browser/;
/** The browser's history and its own menus. On macOS these keys type and move the caret. */
const ALT_COMMAND_RE = /^Alt\+(Shift\+)?(\S|ArrowLeft|ArrowRight|Home)$/;

/** Editing, zoom, the search in a page, the console, and what the system does with its windows. */
const LEFT_TO_BROWSER = new Set([
  ...["Mod+A", "Mod+C", "Mod+V", "Mod+Shift+V", "Mod+X", "Mod+Y", "Mod+Z", "Mod+Shift+Z"],
  ...["Mod+0", "Mod++", "Mod+=", "Mod+-", "Mod+Shift++", "Mod+Shift+=", "Mod+Shift+_"],
  ...["Mod+F", "Mod+G", "F3", "Shift+F3", "F11", "F12", "Mod+Alt+I", "Alt+F4", "Shift+F10"],
]);
const LEFT_TO_MACOS = new Set([
  ...["Mod+H", "Mod+M", "Mod+Q", "Mod+`", "Mod+Alt+H", "Mod+Alt+M", "Mod+Shift+?"],
]);
const LEFT_IN_DEVELOPMENT = new Set(["Mod+R", "Mod+Shift+R", "F5", "Mod+Shift+I"]);

/**
 * Whether the browser would do something with a press that has no place in the program's own window.
 * `ownWindow` is what the page finds in its session storage.
 */
export function isBrowserCommand(
  press: KeyPress,
  isMac: boolean,
  ownWindow: string | null,
): boolean {
  const keys = readHotkey(press, isMac);
  if (ownWindow === null || LEFT_TO_BROWSER.has(keys)) return false;
  if (isMac && LEFT_TO_MACOS.has(keys)) return false;
  if (ownWindow === "development" && LEFT_IN_DEVELOPMENT.has(keys)) return false;
  return BROWSER_COMMAND_RE.test(keys) || (!isMac && ALT_COMMAND_RE.test(keys));
}
