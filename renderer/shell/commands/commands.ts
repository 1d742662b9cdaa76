import { COMMANDS, type CommandId } from "../../../shared/commands";
import type { AppCommand } from "../../ui/app-command";

/** What a command does in this window. */
export interface CommandAction {
  /** Reports its failures itself. Nobody waits for it. */
  run: () => unknown;
  /** Whether it would do something now. Left out, it would while a study is open. */
  canRun?: () => boolean;
}

/** A command without an action isn't offered, and its hotkey does nothing. */
export type CommandActions = Partial<Record<CommandId, CommandAction>>;

/** The window's commands, for whoever offers or asks for one. */
export interface Commands {
  /** For the palette, in its order. */
  listed: readonly AppCommand[];
  canRun(id: CommandId): boolean;
  /** Nothing happens when it can't run now. */
  run(id: CommandId): void;
}

export function createCommands(actions: CommandActions, isStudyOpen: () => boolean): Commands {
  function canRun(id: CommandId): boolean {
    const action = actions[id];
    return action !== undefined && (action.canRun ?? isStudyOpen)();
  }
  return {
    listed: COMMANDS.flatMap((command) => {
      const action = actions[command.id]?.run;
      return command.category && action ? [{ ...command, action }] : [];
    }),
    canRun,
    run(id) {
      if (canRun(id)) void actions[id]?.run();
    },
  };
}
