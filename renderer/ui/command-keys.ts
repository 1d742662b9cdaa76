import { type CommandId, getCommand } from "../../shared/commands";
import { formatCombo } from "../../shared/hotkeys";
import { IS_MAC } from "./platform";

/** The hotkey of a command, as people read it here: "Ctrl+N". */
export function commandKeys(id: CommandId): string {
  return formatCombo(getCommand(id).hotkey ?? "", IS_MAC);
}

/** A tip that names the command's hotkey, too: "New note (Ctrl+N)". */
export function tipWithKeys(text: string, id: CommandId): string {
  return `${text} (${commandKeys(id)})`;
}
