import type { Command } from "../../shared/commands";

/** A command with what it does, for whoever lists commands to choose from. */
export interface AppCommand extends Command {
  /** Reports its failures itself. Nobody waits for it. */
  action: () => unknown;
}
