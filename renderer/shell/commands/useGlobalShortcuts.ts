import { useEffect } from "react";
import { findByPress } from "../../../shared/commands";
import { IS_MAC } from "../../ui/platform";
import type { Commands } from "./commands";

/**
 * Runs commands by their hotkeys, wherever the focus is. The dialog or menu on top and the focused
 * field come first: what they have taken is theirs.
 */
export function useGlobalShortcuts(commands: Commands): void {
  useEffect(() => {
    function hearKey(event: KeyboardEvent): void {
      if (event.defaultPrevented) return;
      const id = findByPress(event, IS_MAC, commands.canRun);
      if (!id) return; // the browser may know what to do with it
      event.preventDefault();
      // A key that is held down acts once, and an input method has keys of its own.
      if (!event.repeat && !event.isComposing) commands.run(id);
    }
    window.addEventListener("keydown", hearKey);
    return () => window.removeEventListener("keydown", hearKey);
  }, [commands]);
}
