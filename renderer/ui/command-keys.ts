import { type CommandId, getCommand } from "../../shared/commands";
import { formatCombo } from "../../shared/hotkeys";
import { findWorkingHotkey } from "../../shared/own-hotkeys";
import { currentSettings } from "../stores/settings";
import { IS_MAC } from "./platform";

/**
 * The hotkey by which a command runs now, as people read it here: "Ctrl+N"; "" without one. Who shows
 * one that can be changed is drawn again with `useSetting("hotkeys")`.
 */
export function commandKeys(id: CommandId): string {
  return formatCombo(findWorkingHotkey(getCommand(id), currentSettings().hotkeys), IS_MAC);
}

/** A tip that names the command's hotkey, too: "New note (Ctrl+N)". */
export function tipWithKeys(text: string, id: CommandId): string {
  const keys = commandKeys(id);
  return keys ? `${text} (${keys})` : text;
}
