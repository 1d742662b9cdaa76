import { type KeyPress, readShortcutKey } from "../../../shared/key-press";

/** What the window's own keys do. One whose handler is left out does nothing. */
export interface ShortcutHandlers {
  onSplitActive?: () => void;
  onOpenPalette?: () => void;
  onOpenSwitcher?: () => void;
  onOpenSettings?: () => void;
  onOpenTemplates?: () => void;
  onOpenGraph?: () => void;
  onCycleViewMode?: () => void;
  /** Returns false when there is no editor to search in: then the browser gets the key. */
  onOpenEditorSearch?: () => boolean;
  onNavigateBack?: () => void;
  onNavigateForward?: () => void;
}

interface Shortcut {
  key: string;
  /** Whether Shift is held; left out, it doesn't matter. */
  shift?: boolean;
  handler: keyof ShortcutHandlers;
}

/** All of them together with the system's modifier. */
const SHORTCUTS: Shortcut[] = [
  { key: "\\", handler: "onSplitActive" },
  { key: "p", shift: false, handler: "onOpenPalette" },
  { key: "o", shift: false, handler: "onOpenSwitcher" },
  { key: ",", handler: "onOpenSettings" },
  { key: "n", shift: true, handler: "onOpenTemplates" },
  { key: "g", shift: true, handler: "onOpenGraph" },
  { key: "e", shift: false, handler: "onCycleViewMode" },
  { key: "f", shift: false, handler: "onOpenEditorSearch" },
  { key: "h", shift: true, handler: "onOpenEditorSearch" },
  { key: "[", shift: false, handler: "onNavigateBack" },
  { key: "]", shift: false, handler: "onNavigateForward" },
];

/** What a key press means to the window; `null` when it is none of its keys. */
export function findShortcut(press: KeyPress, isMac: boolean): keyof ShortcutHandlers | null {
  const pressed = readShortcutKey(press, isMac);
  const shortcut = SHORTCUTS.find(
    ({ key, shift }) => key === pressed && (shift ?? press.shiftKey) === press.shiftKey,
  );
  return shortcut?.handler ?? null;
}
