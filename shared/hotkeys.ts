import { type KeyPress, readShortcutKey, typesWithAltGr } from "./key-press";

/*
 * A hotkey is written "Mod+Alt+Shift+G": what is held, in this order, and one key. "Mod" is Command
 * on macOS and Control elsewhere.
 */

const MODIFIERS = ["Mod", "Alt", "Shift"];

/** How a modifier may be written, in lower case. */
const MODIFIER_NAMES: Record<string, string> = {
  ...{ mod: "Mod", cmd: "Mod", meta: "Mod", ctrl: "Mod", control: "Mod" },
  ...{ alt: "Alt", option: "Alt", opt: "Alt" },
  shift: "Shift",
};

const KEY_SIGNS: Record<string, string> = {
  ...{ ArrowUp: "↑", ArrowDown: "↓", ArrowLeft: "←", ArrowRight: "→" },
  ...{ Escape: "Esc", Enter: "⏎", Backspace: "⌫", Delete: "Del" },
};
const MAC_SIGNS: Record<string, string> = { ...KEY_SIGNS, Mod: "⌘", Alt: "⌥", Shift: "⇧" };
const OTHER_SIGNS: Record<string, string> = { ...KEY_SIGNS, Mod: "Ctrl" };

/** A press as a hotkey. Without the system's modifier the key alone counts. */
export function readHotkey(press: KeyPress, isMac: boolean): string {
  const key = readShortcutKey(press, isMac);
  return [
    ...(key === null ? [] : ["Mod"]),
    ...(press.altKey && !typesWithAltGr(press, isMac) ? ["Alt"] : []),
    ...(press.shiftKey && key !== "," ? ["Shift"] : []), // some keyboards need it for a comma
    key === "|" ? "\\" : (key ?? press.key).replace(/^[a-z]$/, (letter) => letter.toUpperCase()),
  ].join("+");
}

/** A hotkey that was written in any way, such as "shift+ctrl+g"; "" when it names no key. */
export function normalizeCombo(text: string): string {
  const held = new Set<string>();
  let key = "";
  for (const piece of text.split("+").map((piece) => piece.trim())) {
    const modifier = MODIFIER_NAMES[piece.toLowerCase()];
    if (modifier) held.add(modifier);
    else if (piece !== "") key = piece.length === 1 ? piece.toUpperCase() : piece;
  }
  return key && [...MODIFIERS.filter((modifier) => held.has(modifier)), key].join("+");
}

/** A hotkey as people read it on their system: "Ctrl+Shift+G" or "⌘⇧G". */
export function formatCombo(hotkey: string, isMac: boolean): string {
  const signs = isMac ? MAC_SIGNS : OTHER_SIGNS;
  const keys = hotkey.split(/\+(?=.)/); // the last may be a plus
  return keys.map((key) => signs[key] ?? key).join(isMac ? "" : "+");
}
