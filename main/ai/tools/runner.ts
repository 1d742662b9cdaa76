import { inTurn } from "../../notes/turns";
import { parseArgsObject } from "./arguments";
import { isAiToolName } from "./catalogue";
import { editHookRegistry, runEditHooks } from "./edit-hooks";
import {
  type AiToolModule,
  type EditHookContext,
  type ToolArguments,
  type ToolContext,
  ToolError,
  type ToolExecution,
  type ToolPreview,
  toolRegistry,
} from "./registry";
import { readNoteFile, resolveStudyPath } from "./study-paths";

const MAX_RETRIES = 3;

/** The tools around which the edit hooks run. */
const EDIT_TOOLS: ReadonlySet<string> = new Set([
  "edit_note",
  "find_and_replace",
  "insert_at_anchor",
  "move_block",
  "create_note",
]);

/** Runs one call as the model wrote it. Whatever goes wrong becomes its outcome: this never fails. */
export async function runTool(
  name: string,
  argumentText: string,
  context: ToolContext,
): Promise<ToolExecution> {
  if (!isAiToolName(name)) return unknownTool(name);
  const args = parseArgsObject(argumentText);
  if (!args.ok) return args.error;
  const module = toolRegistry.get(name);
  if (!module) return unknownTool(name);
  if (module.kind !== "bible" && module.kind !== "editor" && context.studyRoot === "") {
    return failed(
      "Error: no study is open. Tell the user to open a study folder before asking the AI to read, search, or write notes.",
      "No study open",
    );
  }

  const hookContext: EditHookContext = {
    toolName: name,
    originalArgs: args.value,
    args: { ...args.value },
    filePath: args.value.path,
    studyRoot: context.studyRoot,
    retryCount: 0,
  };
  try {
    return await runWithRetries(module, context, hookContext);
  } catch (error) {
    if (error instanceof ToolError) return failed(error.modelMessage, error.summary);
    const message = error instanceof Error ? error.message : String(error);
    return failed(`Error executing tool: ${message}`, `Tool error: ${message}`);
  }
}

/** What a call would do, in words for the person who is to allow it. */
export async function previewTool(
  name: string,
  args: ToolArguments,
  context: ToolContext,
): Promise<ToolPreview> {
  try {
    const module = isAiToolName(name) ? toolRegistry.get(name) : undefined;
    const preview = await module?.preview?.(module.parse(args), context);
    if (preview) return preview;
  } catch {
    // Arguments that the tool won't take: it says so itself when it runs.
  }
  return { preview: `${name}(${JSON.stringify(args).slice(0, 200)})` };
}

/** When an edit fails, each hook may have it tried again with other arguments. */
async function runWithRetries(
  module: AiToolModule,
  context: ToolContext,
  hookContext: EditHookContext,
): Promise<ToolExecution> {
  let failure: ToolError;
  try {
    return await executeWithHooks(module, context, hookContext);
  } catch (error) {
    if (!(error instanceof ToolError) || !isEditTool(module)) throw error;
    failure = error;
  }
  for (const hook of editHookRegistry.get("onError")) {
    const answer = await hook(hookContext, failure);
    if (!answer) continue;
    if (!("retry" in answer)) return answer;
    if (++hookContext.retryCount > MAX_RETRIES) {
      return failed(
        `Error: edit failed after ${MAX_RETRIES} retry attempts. Ask the user how to proceed.`,
        "Edit failed: max retries exceeded",
      );
    }
    hookContext.args = answer.args;
    try {
      return await executeWithHooks(module, context, hookContext, { skipPreParse: true });
    } catch (error) {
      if (!(error instanceof ToolError)) throw error;
      failure = error;
    }
  }
  throw failure;
}

/** Reads the arguments and runs the tool, with the hooks around it if it edits a note. */
async function executeWithHooks(
  module: AiToolModule,
  context: ToolContext,
  hookContext: EditHookContext,
  { skipPreParse = false } = {},
): Promise<ToolExecution> {
  if (!isEditTool(module)) {
    return module.execute(module.parse(hookContext.args), context, hookContext);
  }
  const edit = async () => {
    const parsed = module.parse(hookContext.args);
    const { path } = parsed as { path?: unknown };
    const textBefore = await readEditedNote(context, path, module.name);
    if (textBefore !== null) {
      hookContext.fileContent = textBefore;
      hookContext.filePath = path;
    }
    const execute = async () => {
      const execution = await module.execute(parsed, context, hookContext);
      hookContext.fileContent = (await readEditedNote(context, path, module.name)) ?? "";
      hookContext.filePath = path;
      return execution;
    };
    return runEditHooks(hookContext, "postExecute", () =>
      runEditHooks(hookContext, "preExecute", execute),
    );
  };
  return skipPreParse ? edit() : runEditHooks(hookContext, "preParse", edit);
}

/** `null` when it can't be read, which the tool itself reports, or when it is yet to be made. */
async function readEditedNote(
  context: ToolContext,
  path: unknown,
  toolName: string,
): Promise<string | null> {
  try {
    const absolutePath = await resolveStudyPath(context, path, toolName);
    return await inTurn(absolutePath, () => readNoteFile(absolutePath, String(path), toolName));
  } catch {
    return null;
  }
}

function isEditTool(module: AiToolModule): boolean {
  return EDIT_TOOLS.has(module.name);
}

function unknownTool(name: string): ToolExecution {
  return failed(`Error: unknown tool "${name}".`, `Unknown tool: ${name}`);
}

function failed(result: string, summary: string): ToolExecution {
  return { ok: false, result, summary };
}
