import { COMMANDS, type Command, type CommandId, findByHotkey } from "./commands";
import { eventToCombo, normalizeCombo, readHotkey } from "./hotkeys";
import { type KeyPress, readShortcutKey } from "./key-press";
import type { HotkeyMap } from "./settings";

/** A command whose hotkey the person can change. */
interface HotkeyCommand {
  /** The `hotkeyId` of its row in `COMMANDS`. */
  id: string;
  label: string;
  description: string;
}

/** In the order in which they are offered. It counts: of two with the same hotkey the upper has it. */
export const HOTKEY_COMMANDS: readonly HotkeyCommand[] = [
  {
    id: "vault:new-note",
    label: "New note",
    description: "Create a new untitled markdown file in the active folder.",
  },
  {
    id: "vault:quick-switcher",
    label: "Quick switcher",
    description: "Open the fuzzy file switcher to jump to any note.",
  },
  {
    id: "palette:open",
    label: "Command palette",
    description: "Open the global command palette.",
  },
  {
    id: "sidebar:toggle-left",
    label: "Toggle left sidebar",
    description: "Show or hide the left sidebar.",
  },
  {
    id: "sidebar:toggle-right",
    label: "Toggle right sidebar",
    description: "Show or hide the right sidebar.",
  },
];

/**
 * The hotkeys that differ from the usual ones, "" where there is none any more. They go before those
 * of all other commands, and the usual ones rest.
 */
export function listChangedHotkeys(hotkeys: HotkeyMap): Map<CommandId, string> {
  const changed = new Map<CommandId, string>();
  for (const { id } of HOTKEY_COMMANDS) {
    const command = COMMANDS.find(({ hotkeyId }) => hotkeyId === id);
    const own = normalizeCombo(hotkeys[id] ?? command?.hotkey ?? "");
    if (command && own !== command.hotkey) changed.set(command.id, own);
  }
  return changed;
}

/** The command that a press runs by a changed hotkey, if any. */
export function findByChangedHotkey(
  press: KeyPress,
  isMac: boolean,
  hotkeys: HotkeyMap,
  canRun: (id: CommandId) => boolean,
): CommandId | null {
  const pressed = [eventToCombo(press, isMac)];
  // On a keyboard with other letters, too, the key in the place of the usual one will do.
  if (readShortcutKey(press, isMac) !== null) pressed.push(readHotkey(press, isMac));
  const changed = Array.from(listChangedHotkeys(hotkeys));
  return changed.find(([id, own]) => pressed.includes(own) && canRun(id))?.[0] ?? null;
}

/** The hotkey by which a command runs now; "" when it has none, or another command has taken it. */
export function findWorkingHotkey(
  { id, hotkey: usual = "" }: Pick<Command, "id" | "hotkey">,
  hotkeys: HotkeyMap,
  canRun: (id: CommandId) => boolean = () => true,
): string {
  const changed = listChangedHotkeys(hotkeys);
  const hotkey = changed.get(id as CommandId) ?? usual;
  const running =
    Array.from(changed).find(([id, own]) => own === hotkey && canRun(id))?.[0] ??
    findByHotkey(hotkey, (id) => !changed.has(id) && canRun(id));
  return running === null || running === id ? hotkey : "";
}

/** The ids of all others in the map that have the same hotkey, however it is written. */
export function findHotkeyConflicts(combo: string, id: string, hotkeys: HotkeyMap): string[] {
  const wanted = normalizeCombo(combo);
  if (wanted === "") return [];
  return Object.keys(hotkeys).filter(
    (other) => other !== id && normalizeCombo(hotkeys[other] ?? "") === wanted,
  );
}
