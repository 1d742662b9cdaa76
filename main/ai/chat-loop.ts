import type { ChatMessage, ChatRequest, HistoryToolCall, TokenUsage } from "../../shared/ai/chat";
import { listAvailableTranslations } from "../bible/translations";
import { linkIndex } from "../links/service";
import { readSettingsFromDisk } from "../settings/store";
import { emit } from "./events";
import { inWords, planExecutionWaves, processToolCall } from "./tool-calls";
import { parseArgsObject } from "./tools/arguments";
import { type ToolContext, toolRegistry } from "./tools/registry";
import { type ChatTrace, createTrace, storeTrace, trace } from "./trace";
import {
  abortFailure,
  type ProviderAdapter,
  providerRegistry,
  type ThoughtfulBlock,
  type ToolCall,
  type TurnResult,
} from "./turn";

const MAX_TOOL_TURNS = 4;
const MAX_TOTAL_TOOL_CALLS = 10;
const MAX_CONSECUTIVE_DECLINES = 2;

const TOO_MANY_TURNS =
  "You can call no more tools for this question: answer it now with what you have found. If the user asked for something new in the open note and you have added nothing there, reply with that text alone: it is added for you. Tell them of any other change that you have not made.";
const TOO_MANY_CALLS =
  "You reached the tool-call limit for this turn. Stop calling tools and give the user a brief reply explaining what you tried and ask how they want to proceed.";
const TOO_MANY_DECLINES =
  "The user has declined your last actions multiple times. Stop calling tools and ask the user, in plain language, what they actually want before trying anything else.";

/** One answer in the making: turns of the model, and between them the tools that it calls. */
interface Run {
  request: ChatRequest;
  /** Fires when the person stops it, or asks something else. */
  signal: AbortSignal;
  provider: ProviderAdapter;
  toolContext: ToolContext;
  chatTrace: ChatTrace | null;
  /** The request's messages, and what has come since. */
  conversation: ChatMessage[];
  thinking: Map<ChatMessage, ThoughtfulBlock[]>;
  usage: TokenUsage;
  finishReason: TurnResult["finishReason"];
  toolCallCount: number;
  consecutiveDeclines: number;
  /** What the model is told when it must stop calling tools. */
  abortReason: string | null;
}

/** Answers a request. Everything that happens goes to the windows as events, up to "done". */
export async function runChat(request: ChatRequest, signal: AbortSignal): Promise<void> {
  const { conversationId, mode } = request;
  emit({ kind: "preparing", conversationId });
  const chatTrace = createTrace(request);
  trace(chatTrace, "start", {
    provider: request.provider,
    model: request.model,
    mode,
    toolAllowList: request.toolAllowList,
    messages: request.messages.length,
  });
  const isRouted = mode && mode !== "auto";
  const text = isRouted ? `Routing this as ${inWords(mode)}.` : "Preparing the AI turn.";
  emit({ kind: "agent-step", conversationId, text });

  const run: Run = {
    request,
    signal,
    provider: providerRegistry.get(request.provider),
    toolContext: await makeToolContext(request),
    chatTrace,
    conversation: [...request.messages],
    thinking: new Map(),
    usage: {},
    finishReason: null,
    toolCallCount: 0,
    consecutiveDeclines: 0,
    abortReason: null,
  };
  await takeTurns(run);
  if (run.abortReason !== null) await takeLastTurn(run, run.abortReason);

  const { finishReason, usage } = run;
  const stopReason = finishReason === "length" ? "length" : "end";
  emit({ kind: "done", conversationId, stopReason, ...usage });
  trace(chatTrace, "done", { stopReason, ...usage });
  storeTrace(chatTrace);
  if (chatTrace) emit({ kind: "trace-ready", conversationId, traceId: chatTrace.id });
}

/** Goes on until the model calls no tool, or must not call any more. The last turn has none to call. */
async function takeTurns(run: Run): Promise<void> {
  const { request, chatTrace, conversation } = run;
  for (let turn = 0; turn <= MAX_TOOL_TURNS && run.abortReason === null; turn++) {
    const isLast = turn === MAX_TOOL_TURNS;
    const enableTools = request.enableTools === true && !isLast;
    const totalToolCalls = run.toolCallCount;
    trace(chatTrace, "model-turn-start", { turn, enableTools, totalToolCalls });
    if (isLast) tellToAnswer(run, TOO_MANY_TURNS);
    const answer = await askModel(run, enableTools);
    trace(chatTrace, "model-turn-result", {
      turn,
      finishReason: answer.finishReason,
      textChars: answer.text.length,
      toolCalls: answer.toolCalls.map(({ name }) => name),
      inputTokens: answer.inputTokens,
      outputTokens: answer.outputTokens,
    });
    // The model would begin a call anew that has found no room, and find none again.
    const isCut = answer.finishReason === "length" && !answer.toolCalls.every(isWhole);
    const toolCalls = isCut ? answer.toolCalls.filter(isWhole) : answer.toolCalls;
    if (toolCalls.length === 0 || isLast) return;

    const calls = toHistoryCalls(toolCalls, turn);
    const message: ChatMessage = { role: "assistant", content: answer.text, tool_calls: calls };
    conversation.push(message);
    if (answer.thinking) run.thinking.set(message, answer.thinking);
    await runCalls(run, turn, calls);
    if (isCut) return;
  }
}

/**
 * Asks the model where it stands, in words. Should that fail, the person still has what the tools
 * have done.
 */
async function takeLastTurn(run: Run, abortReason: string): Promise<void> {
  trace(run.chatTrace, "abort-reason", { abortReason });
  tellToAnswer(run, abortReason);
  try {
    const { finishReason, inputTokens, outputTokens } = await askModel(run, false);
    trace(run.chatTrace, "final-no-tools-turn", { finishReason, inputTokens, outputTokens });
  } catch {
    // The run has done its work all the same.
  }
}

/**
 * Tells the model why it has to answer now: some call tools until they read it. It stands in the last
 * tool's result, as many refuse a system message behind that, and Mistral a word of the person.
 */
function tellToAnswer({ conversation }: Run, reason: string): void {
  const result = conversation.at(-1);
  if (result) result.content += `\n\n${reason}`;
}

async function askModel(run: Run, enableTools: boolean): Promise<TurnResult> {
  const { request, signal, thinking, usage, conversation: messages } = run;
  const { conversationId, toolAllowList, temperature = 0.7, maxTokens = 1024 } = request;
  throwIfStopped(signal); // a request that nobody waits for costs money too
  const answer = await run.provider.runTurn(
    { conversationId, messages, thinking, temperature, maxTokens, enableTools, toolAllowList },
    { signal, emit },
  );
  run.finishReason = answer.finishReason;
  const { inputTokens, outputTokens } = answer;
  if (typeof inputTokens === "number") {
    usage.inputTokens = (usage.inputTokens ?? 0) + inputTokens;
    usage.contextTokens = inputTokens;
  }
  if (typeof outputTokens === "number") {
    usage.outputTokens = (usage.outputTokens ?? 0) + outputTokens;
  }
  return answer;
}

/** Runs what one turn has called. Afterwards the conversation has an answer to each call. */
async function runCalls(run: Run, turn: number, calls: HistoryToolCall[]): Promise<void> {
  const { chatTrace, conversation, signal } = run;
  const waves = planExecutionWaves(calls, (call) => toolRegistry.groupOf(call.function.name));
  const names = waves.map((wave) => wave.map((call) => call.function.name));
  trace(chatTrace, "tool-waves", { turn, waves: names });

  const answers: ChatMessage[] = [];
  for (const wave of waves) {
    throwIfStopped(signal);
    answers.push(...(await runWave(run, wave)));
    if (run.abortReason !== null) break;
  }
  throwIfStopped(signal);
  conversation.push(...answers);
  // Providers refuse a history in which a call has no answer.
  for (const { id } of calls.slice(answers.length)) {
    conversation.push({ role: "tool", tool_call_id: id, content: "This call was not run." });
  }
}

/** Runs calls side by side, as many as are still allowed, and gives their answers in order. */
async function runWave(run: Run, wave: HistoryToolCall[]): Promise<ChatMessage[]> {
  const { conversationId } = run.request;
  const scheduled: HistoryToolCall[] = [];
  for (const call of wave) {
    if (!admitCall(run)) break;
    scheduled.push(call);
  }
  const outcomes = await Promise.all(
    scheduled.map((call) => {
      const text = `Using ${inWords(call.function.name)}.`;
      emit({ kind: "agent-step", conversationId, text });
      return processToolCall(call, run.toolContext, conversationId, run.chatTrace, run.signal);
    }),
  );
  for (const { isDeclined } of outcomes) {
    if (isDeclined) run.consecutiveDeclines++;
    else if (isDeclined === false) run.consecutiveDeclines = 0;
  }
  return outcomes.map(({ message }) => message);
}

/** Counts a call in, or notes why the run may call no more tools. */
function admitCall(run: Run): boolean {
  if (run.toolCallCount >= MAX_TOTAL_TOOL_CALLS) {
    run.abortReason = TOO_MANY_CALLS;
    trace(run.chatTrace, "tool-cap-hit", { max: MAX_TOTAL_TOOL_CALLS });
    return false;
  }
  if (run.consecutiveDeclines >= MAX_CONSECUTIVE_DECLINES) {
    run.abortReason = TOO_MANY_DECLINES;
    trace(run.chatTrace, "decline-cap-hit", { max: MAX_CONSECUTIVE_DECLINES });
    return false;
  }
  run.toolCallCount++;
  return true;
}

async function makeToolContext(request: ChatRequest): Promise<ToolContext> {
  const { studyRoot = "", contextLimit = 0 } = request;
  const { defaultBibleTranslation } = await readSettingsFromDisk();
  return {
    studyRoot,
    graph: linkIndex,
    activeTranslation: defaultBibleTranslation.toLowerCase(),
    availableTranslations: listAvailableTranslations(),
    contextLimit,
  };
}

function isWhole(call: ToolCall): boolean {
  return parseArgsObject(call.arguments).ok;
}

/** Some models write the ids themselves. With the same for two calls, a double click would allow both. */
function toHistoryCalls(toolCalls: ToolCall[], turn: number): HistoryToolCall[] {
  const ids = new Set<string>();
  return toolCalls.map(({ id: givenId, name, arguments: args, ...extra }, i) => {
    let id = givenId || `call_${turn}_${i}`;
    while (ids.has(id)) id += `_${i}`;
    ids.add(id);
    return { id, type: "function", function: { name, arguments: args }, ...extra };
  });
}

function throwIfStopped(signal: AbortSignal): void {
  if (signal.aborted) throw abortFailure();
}
