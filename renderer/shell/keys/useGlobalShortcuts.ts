import { useEffect, useEffectEvent } from "react";
import { IS_MAC } from "../../ui/platform";
import { findShortcut, type ShortcutHandlers } from "./shortcuts";

/**
 * The window's own keys, wherever the focus is. The dialog or menu on top and the focused field come
 * first: what they have taken is theirs.
 */
export function useGlobalShortcuts(handlers: ShortcutHandlers): void {
  const hearKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented) return;
    const shortcut = findShortcut(event, IS_MAC);
    if (!shortcut) return;
    // A key that is held down acts once: it would split the pane thirty times a second.
    if (event.repeat || handlers[shortcut]?.() !== false) event.preventDefault();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => hearKey(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);
}
