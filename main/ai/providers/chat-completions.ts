import type { ChatMessage, HistoryToolCall } from "../../../shared/ai/chat";
import { isNewGenOpenAiModel, MAX_REPLY_TOKENS } from "../../../shared/ai/reply-limits";
import { type AiToolDefinition, offeredTools } from "../tools/catalogue";
import type { ThoughtfulBlock, ToolCall, TurnContext, TurnInput, TurnResult } from "../turn";
import { fieldsOf, listOf, parseFields, textOf } from "./fields";
import { Reply } from "./reply";
import { FailedResponse } from "./requests";
import { streamReply } from "./stream";
import { friendlyUpstreamError } from "./upstream-errors";

// The chat-completions protocol, which most providers speak, and the local model server too.

/** OpenAI refuses a request in which one function is described at greater length. */
const MAX_DESCRIPTION_CHARS = 1024;

export interface OpenAiCompatTurnOptions {
  /** With its version, such as "/v1". */
  baseUrl: string;
  apiKey?: string;
  model: string;
  /** Whether the model runs on this machine. */
  isLocal?: boolean;
}

/** By address and model: those whose thoughts have once left no room for a reply. */
const needRoom = new Set<string>();

export async function runOpenAiCompatTurn(
  input: TurnInput,
  context: TurnContext,
  options: OpenAiCompatTurnOptions,
): Promise<TurnResult> {
  const name = `${options.baseUrl} ${options.model}`;
  const cut = needRoom.has(name) ? null : await requestTurn(input, context, options);
  if (cut && (options.isLocal || !isCutAtOnce(cut) || input.maxTokens >= MAX_REPLY_TOKENS)) {
    return cut;
  }
  try {
    const roomy = { ...input, maxTokens: Math.max(input.maxTokens, MAX_REPLY_TOKENS) };
    const result = await requestTurn(roomy, context, options);
    needRoom.add(name);
    return result;
  } catch (failure) {
    if (!(failure instanceof FailedResponse)) throw failure;
    needRoom.delete(name); // some models have less, and some accounts can't pay for it
    return cut ?? requestTurn(input, context, options);
  }
}

function isCutAtOnce({ finishReason, text, toolCalls }: TurnResult): boolean {
  return finishReason === "length" && text.trim() === "" && toolCalls.length === 0;
}

async function requestTurn(
  input: TurnInput,
  { signal, emit }: TurnContext,
  { baseUrl, apiKey, model, isLocal = false }: OpenAiCompatTurnOptions,
): Promise<TurnResult> {
  const body = completionRequest(input, model, isLocal);
  const request = {
    url: `${baseUrl}/chat/completions`,
    headers: apiKey ? bearer(apiKey) : {},
    key: apiKey,
    isLocal,
    describeFailure: (status: number, body: string) =>
      friendlyUpstreamError(status, body, baseUrl, model),
  };
  const refused = refusedMembers.get(`${baseUrl} ${model}`) ?? new Set();
  refusedMembers.set(`${baseUrl} ${model}`, refused);
  for (;;) {
    const reply = new Reply(input.conversationId, emit);
    const accepted = withoutRefused(body, refused);
    try {
      await streamReply({ ...request, body: accepted }, signal, reply, takeChunk);
      return reply.result();
    } catch (failure) {
      const member = findRefused(accepted, failure);
      if (!member) throw failure;
      refused.add(member);
    }
  }
}

type RequestBody = Record<string, unknown>;

/** How a request is asked again whose refusal matches; `null` where that changes nothing. */
const OTHER_WAYS: Record<string, (body: RequestBody) => RequestBody | null> = {
  // Mistral
  stream_options: ({ stream_options, ...rest }) => (stream_options ? rest : null),
  // Kimi, and the newer models of Claude behind a proxy
  temperature: ({ temperature, ...rest }) => (temperature === undefined ? null : rest),
  // OpenAI's models that think, where their name doesn't say so
  max_completion_tokens: ({ max_tokens: limit, ...rest }) =>
    limit === undefined ? null : { ...rest, max_completion_tokens: limit },
  // OpenAI's newest models call tools only where they don't think first.
  reasoning_effort: (body) =>
    body.tools && !body.reasoning_effort ? { ...body, reasoning_effort: "none" } : null,
  // Some services behind OpenRouter, when the model is to answer at last
  tool_choice: ({ tool_choice, tools, ...rest }) => (tool_choice === "none" ? rest : null),
  // Models that call no tools, and those of OpenAI that can't help thinking first
  [/support (\w+ ){0,2}'?(tool|none'|function call)/.source]: withoutTools,
  [/(tools|call(ing)?)\W+is not (supported|enabled)|auto-tool-choice/.source]: withoutTools,
  // Gemma at Google, which listens to the person alone
  "developer instruction": ({ messages, ...rest }) => {
    const [first, ...others] = listOf(messages).map(fieldsOf);
    if (first?.role !== "system") return null;
    return { ...rest, messages: [{ ...first, role: "user" }, ...others] };
  },
};

/** Tells the model so where it has read of them: in the first message. */
function withoutTools(body: RequestBody): RequestBody | null {
  const { tools, tool_choice, reasoning_effort, ...rest } = body;
  const [first, ...others] = listOf(body.messages).map(fieldsOf);
  const content = `${first?.content}\n\nYou have no tools in this conversation, whatever is said above: you can look nothing up and change nothing. Say so where it matters. Asked to add something to the open note, answer with that text alone: it is added for you.`;
  return tools ? { ...rest, messages: [{ ...first, content }, ...others] } : null;
}

/** By address and model, so that only the first request to it is refused. */
const refusedMembers = new Map<string, Set<string>>();

function withoutRefused(body: RequestBody, refused: Iterable<string>): RequestBody {
  return Array.from(refused).reduce((rest, member) => OTHER_WAYS[member]?.(rest) ?? rest, body);
}

/** What a provider has just refused, if the request can do without. */
function findRefused(body: RequestBody, failure: unknown): string | undefined {
  const isRefusal = failure instanceof FailedResponse && [400, 404, 422].includes(failure.status);
  if (!isRefusal) return undefined;
  return Object.keys(OTHER_WAYS).find(
    (words) => new RegExp(words, "i").test(failure.said) && OTHER_WAYS[words]?.(body),
  );
}

export function bearer(key: string): Record<string, string> {
  return { authorization: `Bearer ${key}` };
}

/** The body of a turn's request. */
export function completionRequest(input: TurnInput, model: string, isLocal = false): RequestBody {
  const { maxTokens, temperature, thinking } = input;
  const messages = input.messages.map((message) => reduceMessage(message, thinking?.get(message)));
  // Claude refuses a history of calls without tools, behind a proxy too. Local models may lack the room.
  const needsTools = !isLocal && input.messages.some(({ role }) => role === "tool");
  const tools = input.enableTools || needsTools ? offeredTools(input.toolAllowList) : [];
  return {
    model,
    messages: isLocal ? adaptToTemplates(messages) : messages,
    stream: true,
    stream_options: { include_usage: true },
    ...(isNewGenOpenAiModel(model)
      ? { max_completion_tokens: maxTokens }
      : { temperature, max_tokens: maxTokens }),
    // An empty list is refused.
    ...(tools.length > 0 && {
      tools: tools.map((tool) => ({ type: "function", function: describeFunction(tool) })),
      tool_choice: input.enableTools ? "auto" : "none",
    }),
  };
}

/** Of what goes beyond, the rest stands with the parameters. */
function describeFunction({ name, description, parameters }: AiToolDefinition) {
  if (description.length <= MAX_DESCRIPTION_CHARS) return { name, description, parameters };
  const end = description.lastIndexOf("\n", MAX_DESCRIPTION_CHARS);
  return {
    name,
    description: description.slice(0, end),
    parameters: { ...parameters, description: description.slice(end + 1) },
  };
}

function reduceMessage(message: ChatMessage, thinking?: readonly ThoughtfulBlock[]): ChatMessage {
  const { role, content } = message;
  if (role === "assistant" && message.tool_calls?.length) {
    return Object.assign({ role, content, tool_calls: message.tool_calls }, thinking?.[0]);
  }
  if (role === "tool" && message.tool_call_id) {
    return { role, content, tool_call_id: message.tool_call_id };
  }
  return { role, content } as ChatMessage;
}

/**
 * The history as the chat templates of all local models take it. Some refuse two questions in a row,
 * which a failed reply leaves behind, and calls whose arguments are no JSON object.
 */
function adaptToTemplates(messages: readonly ChatMessage[]): ChatMessage[] {
  const adapted: ChatMessage[] = [];
  for (const message of messages) {
    const { role } = message;
    const last = adapted.at(-1);
    if (role === "user" && last?.role === role) {
      adapted[adapted.length - 1] = { role, content: `${last.content}\n\n${message.content}` };
    } else if (message.role === "assistant" && message.tool_calls) {
      adapted.push({ ...message, tool_calls: message.tool_calls.map(withValidArguments) });
    } else {
      adapted.push(message);
    }
  }
  return adapted;
}

function withValidArguments(call: HistoryToolCall): HistoryToolCall {
  const { name, arguments: args } = call.function;
  return parseFields(args) ? call : { ...call, function: { name, arguments: "{}" } };
}

/** Of the reasons for an end those that leave half a reply. Each service has its own beside "content_filter". */
const BREAK_RE = /error|filter|sensitive|insufficient/;

function takeChunk(reply: Reply, chunk: Record<string, unknown>): void {
  const choice = fieldsOf(listOf(chunk.choices)[0]);
  const delta = fieldsOf(choice.delta);
  reply.addText(readText(delta.content));
  reply.refusal += textOf(delta.refusal);
  keepThoughts(reply, delta);

  const fragments = listOf(delta.tool_calls).map(fieldsOf);
  mergeToolCallDelta(reply.toolCalls, fragments);
  for (const { index = 0, function: called } of fragments) {
    if (typeof index !== "number") continue;
    if (typeof fieldsOf(called).arguments === "string") reply.showArguments(index);
  }

  const reason = textOf(choice.finish_reason);
  if (reason && reply.refusal) throw new Error(reply.refusal);
  if (BREAK_RE.test(reason)) {
    throw new Error(
      `The provider broke off its reply (${reason}). Try again, or ask in other words.`,
    );
  }
  if (reason === "stop" || reason === "tool_calls") reply.finishReason = reason;
  if (reason.endsWith("length")) reply.finishReason = "length"; // Mistral also has "model_length"
  if (reason) reply.isOver = true;

  const { prompt_tokens: input, completion_tokens: output } = fieldsOf(chunk.usage);
  if (typeof input === "number") reply.inputTokens = input;
  if (typeof output === "number") reply.outputTokens = output;
}

/** Models of Mistral that think send a list of parts, of which only some are words of the reply. */
function readText(content: unknown): string {
  if (typeof content === "string") return content;
  const parts = listOf(content).map(fieldsOf);
  return parts.map(({ type, text }) => (type === "text" ? textOf(text) : "")).join("");
}

/** Services whose models think refuse a history of calls in which these members are missing. */
function keepThoughts(reply: Reply, delta: Record<string, unknown>): void {
  const { reasoning_content: said, reasoning_details: details } = delta;
  if (typeof said !== "string" && !Array.isArray(details)) return;
  const thoughts = reply.blocks.get(0) ?? {};
  reply.blocks.set(0, thoughts);
  reply.hasThoughts = true;
  if (typeof said === "string") {
    thoughts.reasoning_content = textOf(thoughts.reasoning_content) + said;
  }
  if (Array.isArray(details)) {
    thoughts.reasoning_details = details
      .map(fieldsOf)
      .reduce(addDetail, listOf(thoughts.reasoning_details).map(fieldsOf));
  }
}

/** Of a text that comes in pieces only the last one is signed, for all of it. */
function addDetail(
  details: Record<string, unknown>[],
  detail: Record<string, unknown>,
): Record<string, unknown>[] {
  const last = details.at(-1);
  const goesOn = detail.type === "reasoning.text" && last?.type === detail.type && !last.signature;
  if (!goesOn) return [...details, detail];
  const text = textOf(last.text) + textOf(detail.text);
  return [...details.slice(0, -1), { ...last, ...detail, text }];
}

/** Adds pieces of calls to what has come of them before. */
function mergeToolCallDelta(
  toolCalls: Map<number, ToolCall>,
  fragments: Record<string, unknown>[],
): void {
  for (const { index = 0, id, function: called, extra_content: extra } of fragments) {
    if (typeof index !== "number") continue;
    const { name, arguments: args } = fieldsOf(called);
    const known = toolCalls.get(index);
    // Google and older Ollamas count no calls. An id alone proves nothing: some give each piece its own.
    const isAnother = Boolean(known?.id && id && id !== known.id && name);
    if (known && isAnother) toolCalls.set(index - 1 / (toolCalls.size + 1), known); // right before it
    const call: ToolCall = known && !isAnother ? known : { id: "", name: "", arguments: "" };
    call.id = textOf(id) || call.id;
    call.name = textOf(name) || call.name;
    call.arguments += textOf(args);
    if (extra) call.extra_content = extra;
    toolCalls.set(index, call);
  }
}
