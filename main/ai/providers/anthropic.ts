/*
 * Speaks Anthropic's Messages API, for a turn of a chat and for the list of models. A turn reads
 * the chosen key and model, makes the request body from the history, and streams the answer into a
 * `Reply`, which `takeEvent` fills event by event and which then gives the result. The events of
 * one content block share an index, so its start must be taken before its deltas. On the way out,
 * thoughts, texts and calls are put back in the order in which they came.
 */
import type { ChatMessage, HistoryToolCall } from "../../../shared/ai/chat";
import { AI_HOSTS } from "../../../shared/ai/hosts";
import type { ProviderModelInfo } from "../../../shared/ai/keys";
import { offeredTools } from "../tools/catalogue";
import type {
  ProviderAdapter,
  ResolvedCredential,
  ThoughtfulBlock,
  TurnContext,
  TurnInput,
  TurnResult,
} from "../turn";
import { readChoices } from "./choices";
import { fieldsOf, parseFields, textOf } from "./fields";
import { describeModel, describeRefusal, modelsIn, requestModels, testKey } from "./model-lists";
import { Reply } from "./reply";
import { streamReply } from "./stream";
import { describeUnknownModel } from "./upstream-errors";

// The Messages API.

const ANTHROPIC_BASE_URL = `https://${AI_HOSTS.anthropic}`;
const ANTHROPIC_API_VERSION = "2023-06-01";

interface SystemBlock {
  type: "text";
  text: string;
  cache_control?: { type: "ephemeral" };
}

type Block =
  | ThoughtfulBlock
  | { type: "text"; text: string }
  | { type: "tool_use"; id: string; name: string; input: Record<string, unknown> }
  | { type: "tool_result"; tool_use_id: string; content: string };

interface Message {
  role: "user" | "assistant";
  content: string | Block[];
}

interface ToolEntry {
  name: string;
  description: string;
  input_schema: Record<string, unknown>;
}

export const anthropicAdapter: ProviderAdapter = {
  id: "anthropic",
  authType: "api-key",
  runTurn,
  // A key is tested by asking for the model list, which costs no turn of a model.
  validateCredential: (credential) =>
    testKey(() => fetchAnthropicModels(baseUrlOf(credential), credential.secret)),
  // This calls the function further down, not the property itself. A failure gives an empty list.
  listModels: (credential) => listModels(credential).catch(() => []),
};

async function runTurn(input: TurnInput, { signal, emit }: TurnContext): Promise<TurnResult> {
  const missing = {
    key: "No API key configured. Open Settings → AI to add an Anthropic key.",
    model:
      "No model selected. Open Settings → AI and pick a default Anthropic model (e.g. claude-sonnet-4-6).",
  };
  const { credential, model } = await readChoices("anthropic", missing, signal);
  const request = {
    url: `${baseUrlOf(credential)}/v1/messages`,
    headers: headersFor(credential.secret),
    body: messagesRequest(input, model),
    key: credential.secret,
    // A 404 can also mean a wrong address, so the model is blamed only when the body names it.
    describeFailure: (status: number, body: string) =>
      status === 404 && body.includes(model)
        ? describeUnknownModel(model)
        : describeRefusal("anthropic", status, body),
  };
  const reply = new Reply(input.conversationId, emit);
  await streamReply(request, signal, reply, takeEvent);
  return reply.result();
}

/**
 * An empty address counts as none. Slashes at the end are dropped, because the paths added to it
 * begin with one: `host//` becomes `host`.
 */
function baseUrlOf({ baseUrl }: ResolvedCredential): string {
  return (baseUrl || ANTHROPIC_BASE_URL).replace(/\/+$/, "");
}

function headersFor(key: string): Record<string, string> {
  return { "x-api-key": key, "anthropic-version": ANTHROPIC_API_VERSION };
}

/** The body of a turn's request. */
export function messagesRequest(input: TurnInput, model: string): Record<string, unknown> {
  const { system, rest } = extractSystem(input.messages);
  // The temperature of the input isn't sent. `system` is left out altogether when no system
  // message has text.
  return {
    model,
    max_tokens: input.maxTokens,
    messages: translateMessages(rest, input.thinking),
    stream: true,
    ...(system.length > 0 && { system }),
    ...offerTools(input),
  };
}

/** A history that holds calls is refused without tools, so then they come and may not be called. */
function offerTools({ enableTools, toolAllowList, messages }: TurnInput): Record<string, unknown> {
  // An allow list that matches no tool counts the same as tools that are switched off.
  const tools = enableTools ? buildToolCatalog(toolAllowList) : [];
  if (tools.length > 0) return { tools };
  // An empty `tool_calls` list has length 0 and doesn't count as a call.
  const hasCalls = messages.some(
    (message) => message.role === "assistant" && message.tool_calls?.length,
  );
  return hasCalls ? { tools: buildToolCatalog(toolAllowList), tool_choice: { type: "none" } } : {};
}

function buildToolCatalog(allowList?: readonly string[]): ToolEntry[] {
  return offeredTools(allowList).map(({ name, description, parameters }) => ({
    name,
    description,
    input_schema: parameters,
  }));
}

/** Takes the system messages out, wherever they stand. The provider may cache all up to the last. */
function extractSystem(messages: readonly ChatMessage[]) {
  // Blank messages go before the last one is marked, so the mark lands on a block that is sent.
  const system: SystemBlock[] = messages
    .filter(({ role, content }) => role === "system" && content.trim() !== "")
    .map(({ content }) => ({ type: "text", text: content }));
  const last = system.at(-1);
  if (last) last.cache_control = { type: "ephemeral" };
  return { system, rest: messages.filter(({ role }) => role !== "system") };
}

function translateMessages(
  messages: readonly ChatMessage[],
  thinking?: TurnInput["thinking"],
): Message[] {
  const translated: Message[] = [];
  let results: Block[] | null = null; // of the calls just before, which share one message
  for (const message of messages) {
    if (message.role === "tool") {
      // Without an id the result can't be tied to a call. Skipping it leaves `results` open, so
      // those around it still share one message.
      if (!message.tool_call_id) continue;
      if (!results) {
        results = [];
        // The message holds this very array, so results pushed later still get into it.
        translated.push({ role: "user", content: results });
      }
      const { tool_call_id, content } = message;
      results.push({ type: "tool_result", tool_use_id: tool_call_id, content });
      continue;
    }
    // Any other message closes the row, and the next result starts a message of its own.
    results = null;
    if (message.role === "user") translated.push({ role: "user", content: message.content });
    if (message.role === "assistant") {
      // Thoughts are looked up by the message object, and `extractSystem` hands on the same
      // objects, so they are still found.
      const content = assistantContent(message, thinking?.get(message));
      if (content.length > 0) translated.push({ role: "assistant", content });
    }
  }
  return translated;
}

/** The blocks of a reply in the order in which they came: thoughts in another one are refused. */
function assistantContent(
  { content, tool_calls: calls = [] }: Extract<ChatMessage, { role: "assistant" }>,
  thinking?: readonly ThoughtfulBlock[],
): string | Block[] {
  // A reply without calls goes out as plain text and its thoughts are left behind. A blank one
  // gives an empty string, which the caller drops.
  if (calls.length === 0) return content.trim() === "" ? "" : content;
  const used = calls.map(toolUse);
  // Each `tool_use` block only marks a place, and takes the next call from `used`. Thought, mark,
  // text, mark with the calls a and b becomes thought, a, text, b; a mark with no call left gives
  // nothing. Without thoughts the text goes first and the calls follow.
  const blocks: Block[] = thinking
    ? thinking.flatMap((block) => (block.type === "tool_use" ? used.splice(0, 1) : [block]))
    : [{ type: "text", text: content }, ...used];
  return blocks.filter((block) => block.type !== "text" || !isBlank(block)); // blanks alone are refused
}

function isBlank(block: Block): boolean {
  return "text" in block && textOf(block.text).trim() === "";
}

function toolUse({ id, function: { name, arguments: args } }: HistoryToolCall): Block {
  // Arguments that were cut off, such as `{"query`, can't be parsed and become an empty object, so
  // the call keeps its place and its result still has a partner.
  return { type: "tool_use", id, name, input: parseFields(args) ?? {} };
}

function takeEvent(reply: Reply, event: Record<string, unknown>): void {
  // Without a number as index a block can't be started or continued, but its text is still passed
  // on by `takeDelta`.
  const index = typeof event.index === "number" ? event.index : null;
  switch (event.type) {
    case "message_start": {
      const { usage } = fieldsOf(event.message);
      if (usage) reply.inputTokens = countInput(fieldsOf(usage));
      break;
    }
    case "content_block_start":
      if (index !== null) startBlock(reply, index, fieldsOf(event.content_block));
      break;
    case "content_block_delta":
      takeDelta(reply, index, fieldsOf(event.delta));
      break;
    case "message_delta": {
      const { stop_reason: reason, stop_details: details } = fieldsOf(event.delta);
      const { output_tokens: count } = fieldsOf(event.usage);
      // A refusal becomes an error, with the service's own explanation where it gives one.
      if (reason === "refusal") {
        throw new Error(textOf(fieldsOf(details).explanation) || "Claude refuses to answer this.");
      }
      // Only a reason that is filled in marks the reply as over; a delta without one can still
      // bring a count.
      if (typeof reason === "string" && reason !== "") {
        reply.isOver = true;
        reply.finishReason = mapStopReason(reason);
      }
      // Replaced and not added up, because the service sends the running total.
      if (typeof count === "number") reply.outputTokens = count;
    }
  }
}

/** The whole prompt, to compare with what the model can hold: also what came from the cache. */
function countInput(usage: Record<string, unknown>): number {
  // Counts that are missing or null are skipped: 12 new tokens, 3000 read from the cache and no
  // third count make 3012.
  return ["input_tokens", "cache_read_input_tokens", "cache_creation_input_tokens"]
    .map((name) => usage[name])
    .filter((count) => typeof count === "number")
    .reduce((sum, count) => sum + count, 0);
}

/**
 * A call is entered twice under one index: in `toolCalls`, where its arguments gather, and in
 * `blocks`, as a mark for its place. Blocks of other types than these are not kept, and their
 * later deltas find nothing to add to.
 */
function startBlock(reply: Reply, index: number, block: Record<string, unknown>): void {
  const { type, id, name } = block;
  if (type === "tool_use") {
    const call = { id: textOf(id), name: textOf(name), arguments: "" };
    reply.toolCalls.set(index, call);
    reply.blocks.set(index, { type }); // keeps its place
  } else if (type === "text") {
    reply.blocks.set(index, { type, text: "" });
  } else if (type === "thinking" || type === "redacted_thinking") {
    // Copied with all its fields, because the service wants thoughts back unchanged, also the
    // redacted ones that can't be read here.
    reply.blocks.set(index, { ...block });
    reply.hasThoughts = true;
  }
}

function takeDelta(reply: Reply, index: number | null, delta: Record<string, unknown>): void {
  // Comes before the index is looked at, so the text reaches the reply even when its block is
  // unknown.
  if (delta.type === "text_delta") reply.addText(delta.text);
  if (index === null) return;
  const call = reply.toolCalls.get(index);
  const block = reply.blocks.get(index);
  if (call && delta.type === "input_json_delta" && typeof delta.partial_json === "string") {
    // The pieces are no valid JSON by themselves: `{"pa` and `th":"A.md"}` only make sense once
    // joined, so they are gathered as text.
    call.arguments += delta.partial_json;
    reply.showArguments(index);
  } else if (block && delta.type === "text_delta") {
    // The text is kept a second time in its block, because `reply.addText` is not told which block
    // it belongs to.
    block.text = textOf(block.text) + textOf(delta.text);
  } else if (block && delta.type === "thinking_delta") {
    block.thinking = textOf(block.thinking) + textOf(delta.thinking);
  } else if (block && delta.type === "signature_delta") {
    // The signature is set and not appended, unlike the texts.
    block.signature = delta.signature;
  }
}

/**
 * Puts the service's reasons into the words that all providers share. Reaching the token limit and
 * filling the context window both count as `length`; a reason that isn't known here gives `null`.
 * A refusal has already been thrown by `takeEvent`.
 */
function mapStopReason(reason: string): TurnResult["finishReason"] {
  switch (reason) {
    case "tool_use":
      return "tool_calls";
    case "max_tokens":
    case "model_context_window_exceeded":
      return "length";
    case "end_turn":
    case "stop_sequence":
    case "pause_turn":
      return "stop";
    default:
      return null;
  }
}

function fetchAnthropicModels(baseUrl: string, key: string): Promise<unknown> {
  const url = `${baseUrl}/v1/models?limit=1000`; // else it tells twenty
  const request = { url, headers: headersFor(key), key };
  return requestModels({ ...request, who: "anthropic" });
}

async function listModels(credential: ResolvedCredential): Promise<ProviderModelInfo[]> {
  const answer = await fetchAnthropicModels(baseUrlOf(credential), credential.secret);
  return modelsIn(answer).map((model) =>
    describeModel(model.id, textOf(model.display_name), model.max_input_tokens),
  );
}
