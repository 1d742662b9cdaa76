import type { AppCommand } from "../shell/commands/app-command";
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
  return (
    <SuggestModal
      open={open}
      placeholder="Run a command…"
      items={commands}
      getKey={({ id }) => id}
      getLabel={({ name }) => name}
      filter={scoreCommand}
      emptyText="No matching commands"
      renderRow={drawCommand}
      onPick={(command) => void run(command)}
      onClose={onClose}
    />
  );
}

function scoreCommand(query: string, command: AppCommand): number {
  return defaultFilter(query, command, ({ name, description = "", category = "" }) =>
    [name, description, category].join(" "),
  );
}

function drawCommand({ name, description, category, hotkey }: AppCommand) {
  return (
    <>
      {category && <span className={styles.category}>{category}</span>}
      <SuggestText label={name} description={description} />
      {hotkey && <kbd className={styles.hotkey}>{hotkey}</kbd>}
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
