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
 * one.
 */
export function readKey({ key, code }: Pick<KeyPress, "key" | "code">): string {
  if (/^[a-z]$/i.test(key) || NAMED_SIGNS.includes(key)) return key.toLowerCase();
  return /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase() ?? key;
}

/** Whether the press types a sign of the third level. Windows reports AltGr as Control and Alt. */
export function typesWithAltGr(press: KeyPress, isMac: boolean): boolean {
  if (press.getModifierState?.("AltGraph")) return true;
  return !isMac && press.ctrlKey && press.altKey;
}
