import { type ChatMessage, DECLINED_SUMMARY, type HistoryToolCall } from "../../shared/ai/chat";
import { awaitApproval } from "./approvals";
import { emit } from "./events";
import { tryParseToolArgs } from "./tools/arguments";
import { getAiToolDef } from "./tools/catalogue";
import type { ParallelGroup, ToolContext, ToolExecution } from "./tools/registry";
import { previewTool, runTool } from "./tools/runner";
import { type ChatTrace, trace } from "./trace";

interface ToolCallOutcome {
  /** For the history. */
  message: ChatMessage;
  /** Left out when nobody was asked. */
  isDeclined?: boolean;
}

/** Parts calls into waves, in their order: reading calls in a row go together, any other alone. */
export function planExecutionWaves<Call>(
  calls: readonly Call[],
  groupOf: (call: Call) => ParallelGroup,
): Call[][] {
  const waves: { group: ParallelGroup; calls: Call[] }[] = [];
  for (const call of calls) {
    const group = groupOf(call);
    const last = waves.at(-1);
    if (group === "read" && last?.group === "read") last.calls.push(call);
    else waves.push({ group, calls: [call] });
  }
  return waves.map((wave) => wave.calls);
}

/** Runs one call, if need be once the person has allowed it, and tells the windows how it went. */
export async function processToolCall(
  call: HistoryToolCall,
  toolContext: ToolContext,
  conversationId: string,
  chatTrace: ChatTrace | null,
  signal: AbortSignal,
): Promise<ToolCallOutcome> {
  const { id: callId } = call;
  const { name, arguments: argumentText } = call.function;
  const args = tryParseToolArgs(argumentText);
  const { requiresApproval = false, destructive = false } = getAiToolDef(name) ?? {};
  const start = { callId, name, requiresApproval, destructive, args };
  trace(chatTrace, "tool-call-start", start);
  const preview = requiresApproval && args ? await previewTool(name, args, toolContext) : {};
  emit({ kind: "tool-call-start", conversationId, ...start, ...preview });

  let isDeclined: boolean | undefined;
  if (requiresApproval) {
    trace(chatTrace, "approval-wait", { callId, name });
    // Stopped while the preview was made, the run has had its approvals declined already.
    const decision = signal.aborted ? "decline" : await awaitApproval(conversationId, callId);
    trace(chatTrace, "approval-decision", { callId, decision });
    isDeclined = decision !== "approve" || signal.aborted;
  }
  const { ok, result, summary } = isDeclined
    ? declined(name)
    : await runTool(name, argumentText, toolContext);
  trace(chatTrace, "tool-call-result", { callId, name, ok, summary });
  emit({ kind: "tool-call-result", conversationId, callId, ok, summary });
  return { message: { role: "tool", tool_call_id: callId, content: result }, isDeclined };
}

/** A tool's or a mode's name for a person to read. */
export function inWords(name: string): string {
  return name.replaceAll("_", " ");
}

function declined(name: string): ToolExecution {
  const result = `User declined to ${name}. Stop attempting this action; suggest alternatives or ask what the user wants instead.`;
  return { ok: false, result, summary: DECLINED_SUMMARY };
}
