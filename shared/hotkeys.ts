import { type KeyPress, readKey, readShortcutKey, typesWithAltGr } from "./key-press";

/*
 * A hotkey is written "Mod+Alt+Shift+G": what is held, in this order, and one key. "Mod" is Command
 * on macOS and Control elsewhere.
 */

const MODIFIERS = ["Mod", "Alt", "Shift"];

/** How a modifier may be written, in lower case. */
const MODIFIER_NAMES: Record<string, string> = {
  mod: "Mod",
  cmd: "Mod",
  meta: "Mod",
  ctrl: "Mod",
  control: "Mod",
  alt: "Alt",
  option: "Alt",
  opt: "Alt",
  shift: "Shift",
};

const KEY_SIGNS: Record<string, string> = {
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
  Escape: "Esc",
  Enter: "⏎",
  Backspace: "⌫",
  Delete: "Del",
};
const MAC_SIGNS: Record<string, string> = { ...KEY_SIGNS, Mod: "⌘", Alt: "⌥", Shift: "⇧" };
const OTHER_SIGNS: Record<string, string> = { ...KEY_SIGNS, Mod: "Ctrl" };

/**
 * A press as a hotkey. Without the system's modifier the key alone counts. Control, which macOS has beside
 * it for keys of its own, makes it none.
 */
export function readHotkey(press: KeyPress, isMac: boolean): string {
  const key = readShortcutKey(press, isMac);
  return [
    ...(isMac && press.ctrlKey ? ["Ctrl"] : []),
    ...(key === null ? [] : ["Mod"]),
    ...(press.altKey && !typesWithAltGr(press, isMac) ? ["Alt"] : []),
    ...(press.shiftKey && key !== "," ? ["Shift"] : []), // some keyboards need it for a comma
    key === "|" ? "\\" : (key ?? press.key).replace(/^[a-z]$/, (letter) => letter.toUpperCase()),
  ].join("+");
}

/** Keys that say nothing by themselves, as they are held for others. */
const HELD_KEYS = ["Meta", "Control", "Shift", "Alt", "AltGraph", "OS", "CapsLock"];

/**
 * A press as the hotkey that a person chooses by it; `null` for what can't be one. "Mod" stands for
 * Command and for Control here.
 */
export function eventToCombo(press: KeyPress, isMac: boolean): string | null {
  const { key, shiftKey } = press;
  if (HELD_KEYS.includes(key) || key === "+") return null; // "+" stands between the keys
  const hasMod = press.metaKey || press.ctrlKey;
  return [
    ...(hasMod ? ["Mod"] : []),
    ...(press.altKey ? ["Alt"] : []),
    ...(shiftKey ? ["Shift"] : []),
    // The usual hotkeys name the key itself where Shift makes another sign of the backslash. With Option
    // a Mac makes one of every letter, or an accent that waits for the next.
    hasMod && shiftKey && key === "|"
      ? "\\"
      : nameKey(isMac && press.altKey ? readKey(press) : key),
  ].join("+");
}

function nameKey(key: string): string {
  if (key === " ") return "Space";
  return key.length === 1 ? key.toUpperCase() : key;
}

/** Keys that write or move in a text, as do all with a sign of their own. */
const NAMED_KEYS = [
  ...["Enter", "Tab", "Space", "Backspace", "Delete", "Escape"],
  ...["ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight", "Home", "End", "PageUp", "PageDown"],
];

/** Whether a text field has its own use for the press, which no hotkey may take from it. */
export function isTypedInText(press: KeyPress, isMac: boolean): boolean {
  if (typesWithAltGr(press, isMac)) return true;
  if (press.ctrlKey || press.metaKey || press.altKey) return false;
  // "Dead" is an accent that waits for its letter.
  return press.key.length === 1 || press.key === "Dead" || NAMED_KEYS.includes(press.key);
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
