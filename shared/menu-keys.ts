import { type KeyPress, readShortcutKey, typesWithAltGr } from "./key-press";

/** The keys of the menu's commands. "Mod" is Command on macOS and Control elsewhere. */
export const MENU_KEYS: Record<string, string> = {
  "app:open-preferences": "Mod+,",
  "vault:new-note": "Mod+N",
  "vault:open-folder": "Mod+O",
  "vault:save": "Mod+S",
  "vault:close-tab": "Mod+W",
  "view:open-bible": "Mod+Shift+B",
  "view:open-graph": "Mod+Shift+G",
  "vault:toggle-sidebar-left": "Mod+\\",
  "vault:toggle-sidebar-right": "Mod+Shift+\\",
  "vault:toggle-reading-view": "Mod+E",
  "library:browse": "Mod+Shift+L",
};

/** The command of the menu that a press stands for; `null` when it is none of the menu's keys. */
export function findMenuCommand(press: KeyPress, isMac: boolean): string | null {
  const pressed = nameKeys(press, isMac);
  return Object.keys(MENU_KEYS).find((id) => MENU_KEYS[id] === pressed) ?? null;
}

/** A press as the menu writes it: "Mod+Shift+G". Without the system's modifier the key alone counts. */
export function nameKeys(press: KeyPress, isMac: boolean): string {
  const key = readShortcutKey(press, isMac);
  return [
    ...(key === null ? [] : ["Mod"]),
    ...(press.altKey && !typesWithAltGr(press, isMac) ? ["Alt"] : []),
    ...(press.shiftKey ? ["Shift"] : []),
    key === "|" ? "\\" : (key ?? press.key).replace(/^[a-z]$/, (letter) => letter.toUpperCase()),
  ].join("+");
}
