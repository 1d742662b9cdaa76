import type { EditHookContext, ToolArguments, ToolError, ToolExecution } from "./registry";

interface RetryRequest {
  retry: true;
  args: ToolArguments;
}

/** A hook may answer at once or later, and with nothing. */
type Answer<Value> = Value | undefined | Promise<Value | undefined>;

/** The moments around an edit of a note at which others may act, and what each may do. */
interface EditHooks {
  /** Before the arguments are read: gives others. */
  preParse(context: EditHookContext): Answer<ToolArguments>;
  preExecute(context: EditHookContext): Answer<void>;
  /** After a success: gives another outcome. */
  postExecute(context: EditHookContext, execution: ToolExecution): Answer<ToolExecution>;
  /** Asks for another try, or gives the call's outcome. */
  onError(context: EditHookContext, error: ToolError): Answer<RetryRequest | ToolExecution>;
  /** In the note's turn: gives another text to write. */
  preWrite(text: string, context: EditHookContext): Answer<string>;
  /** In the note's turn. */
  postWrite(text: string, context: EditHookContext): Answer<void>;
}

type EditHookPhase = keyof EditHooks;

class EditHookRegistry {
  #hooks: { [Phase in EditHookPhase]: EditHooks[Phase][] } = {
    preParse: [],
    preExecute: [],
    postExecute: [],
    onError: [],
    preWrite: [],
    postWrite: [],
  };

  register<Phase extends EditHookPhase>(phase: Phase, hook: EditHooks[Phase]): void {
    this.#hooks[phase].push(hook);
  }

  /** In the order in which they were registered. */
  get<Phase extends EditHookPhase>(phase: Phase): readonly EditHooks[Phase][] {
    return this.#hooks[phase];
  }
}

export const editHookRegistry = new EditHookRegistry();

/** Runs a step of a call with the hooks that come before or after it, one after another. */
export async function runEditHooks(
  context: EditHookContext,
  phase: "preParse" | "preExecute" | "postExecute",
  action: () => Promise<ToolExecution>,
): Promise<ToolExecution> {
  switch (phase) {
    case "preParse": {
      let { args } = context;
      for (const hook of editHookRegistry.get(phase)) args = (await hook(context)) ?? args;
      context.args = args;
      return action();
    }
    case "preExecute":
      for (const hook of editHookRegistry.get(phase)) await hook(context);
      return action();
    case "postExecute": {
      let execution = await action();
      for (const hook of editHookRegistry.get(phase)) {
        execution = (await hook(context, execution)) ?? execution;
      }
      return execution;
    }
  }
}
