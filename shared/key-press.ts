/** What a key press tells; a `KeyboardEvent` of the window fits. */
export interface KeyPress {
  key: string;
  /** The key's place on the keyboard, such as "KeyP". */
  code: string;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  getModifierState?(modifier: string): boolean;
}

/** Keys that are no letters but mean something together with the modifier. */
const NAMED_SIGNS = ["\\", ",", "[", "]"];

/** Where some of them are on the usual keyboard. Most European ones have letters and accents there. */
const SIGN_PLACES: Record<string, string> = {
  Backslash: "\\",
  BracketLeft: "[",
  BracketRight: "]",
};
const ZOOM_SIGNS = ["+", "-", "="];

/**
 * The key that a person pressed together with the system's modifier, Command on macOS and Control
 * elsewhere, in lower case; `null` without it.
 */
export function readShortcutKey(press: KeyPress, isMac: boolean): string | null {
  const hasModifier = isMac ? press.metaKey : press.ctrlKey;
  return hasModifier && !typesWithAltGr(press, isMac) ? readKey(press) : null;
}

/**
 * The key in lower case. A keyboard whose letters are not A to Z has them in the places of the usual
 * one, and so has one the signs that it writes with AltGr alone.
 */
export function readKey({ key, code }: Pick<KeyPress, "key" | "code">): string {
  if (/^[a-z]$/i.test(key) || NAMED_SIGNS.includes(key)) return key.toLowerCase();
  const letter = /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase();
  if (letter !== undefined || ZOOM_SIGNS.includes(key)) return letter ?? key;
  return SIGN_PLACES[code] ?? key;
}

/** Whether the press types a sign of the third level. Windows reports AltGr as Control and Alt. */
export function typesWithAltGr(press: KeyPress, isMac: boolean): boolean {
  if (press.getModifierState?.("AltGraph")) return true;
  return !isMac && press.ctrlKey && press.altKey;
}
