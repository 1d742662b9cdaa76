import { formatCombo } from "../../shared/hotkeys";
import { findWorkingHotkey } from "../../shared/own-hotkeys";
import type { HotkeyMap } from "../../shared/settings";
import { useSetting } from "../stores/settings";
import type { AppCommand } from "../ui/app-command";
import { IS_MAC, inSystemWords } from "../ui/platform";
import styles from "./CommandPalette.module.css";
import { defaultFilter } from "./default-filter";
import { SuggestModal, SuggestText } from "./SuggestModal";

interface CommandPaletteProps {
  open: boolean;
  commands: readonly AppCommand[];
  onClose: () => void;
}

/** Runs any command by a word of its name, its description or its category. */
export function CommandPalette({ open, commands, onClose }: CommandPaletteProps) {
  const hotkeys = useSetting("hotkeys");
  return (
    <SuggestModal
      open={open}
      placeholder="Run a command…"
      items={commands}
      getKey={({ id }) => id}
      getLabel={({ name }) => name}
      filter={scoreCommand}
      emptyText="No matching commands"
      renderRow={(command) => drawCommand(command, hotkeys)}
      onPick={(command) => void run(command)}
      onClose={onClose}
    />
  );
}

function scoreCommand(query: string, command: AppCommand): number {
  return defaultFilter(query, command, ({ name, description = "", category = "" }) =>
    inSystemWords([name, description, category].join(" ")),
  );
}

function drawCommand(command: AppCommand, hotkeys: HotkeyMap) {
  const { name, description, category } = command;
  const hotkey = findWorkingHotkey(command, hotkeys);
  return (
    <>
      {category && <span className={styles.category}>{category}</span>}
      <SuggestText
        label={inSystemWords(name)}
        description={description && inSystemWords(description)}
      />
      {hotkey && <kbd className={styles.hotkey}>{formatCombo(hotkey, IS_MAC)}</kbd>}
    </>
  );
}

async function run({ id, action }: AppCommand): Promise<void> {
  try {
    await action();
  } catch (error) {
    console.error(`[CommandPalette] command "${id}" threw:`, error);
  }
}
