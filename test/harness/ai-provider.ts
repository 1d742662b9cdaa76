/*
 * Runs a local HTTP server that plays AI services from a script. Each request is recorded first,
 * and one that passes the checks of key, path, model and form reaches the `answer` callback, which
 * returns steps or a refusal. One of two protocols turns the steps into frames of an event stream,
 * and for chat completions the model's name also picks a service whose own shapes and complaints
 * replace the usual ones. `send` then writes the frames at the chosen pace and acts out waits,
 * hang-ups and silences.
 */
import { createHash } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";
import { endAfterwards } from "./endings";

/** What the model does next in its reply. */
export type Step =
  | { think: string }
  | { say: string }
  /** Calls in a row come interleaved, where the protocol can do that. */
  | { call: string; args?: object | string; id?: string }
  | { waitMs: number }
  /** Ends the reply for want of room: that of the reply, or the model's own. */
  | { cutShort: true | "full" }
  /** Ends it in the middle, for a reason that only chat completions know. */
  | { breakOff: "error" | "content_filter" | "insufficient_system_resource" }
  /** Refuses to answer. The Messages API may give no reason. */
  | { decline: string | null }
  /** What the reply counts, in place of the usual numbers. */
  | { tokens: { input: number; output: number } }
  /** A failure in the middle of the reply. Old local servers have a line of their own for it. */
  | { fail: string; asLine?: boolean }
  | "hang up"
  /** Ends the answer politely, as a server in between does when the one behind it has died. */
  | "end early"
  | "fall silent";

/**
 * Takes the place of a whole reply, with its own status. When `page` is set, it is the entire
 * body, and neither `message` nor `code` is sent.
 */
export interface Refusal {
  status: number;
  message?: string;
  code?: string;
  /** What a server in between says in place of the provider. */
  page?: string;
  headers?: Record<string, string>;
}

/** A request as it arrived. */
export interface ProviderQuestion {
  path: string;
  headers: IncomingMessage["headers"];
  // biome-ignore lint/suspicious/noExplicitAny: each protocol has its own.
  body: any;
  /** Resolves when the connection of this request has ended, whoever ended it. */
  ended: Promise<void>;
}

interface ProviderOptions {
  /** The only key that is taken; `null` for a local server, which asks for none. */
  key?: string | null;
  /**
   * Left out, the system picks a free port, which the returned address contains.
   */
  port?: number;
  /** Between two pieces of a reply. */
  pauseMs?: number;
  /** The names of all models that it has. Left out, it lists two and answers as any. */
  models?: string[];
  /**
   * Asked once for each request that has passed all checks; health checks, model lists and refused
   * requests don't get here. An array is streamed with status 200, anything else is sent as a
   * refusal.
   */
  answer: (question: ProviderQuestion) => Step[] | Refusal;
}

type Body = ProviderQuestion["body"];
/**
 * Strings are written as they stand. The others write no event: `send` acts on them.
 */
type Frame = string | { waitMs: number } | "hang up" | "end early" | "fall silent";

interface Protocol {
  /** Why the real ones would refuse the request; `null` when they wouldn't. */
  findFault: (body: Body, headers: IncomingMessage["headers"]) => string | Refusal | null;
  /**
   * Read lazily, frame by frame: when `send` stops early, the rest is never made.
   */
  stream: (steps: Step[], body: Body) => Iterable<Frame>;
  describeFailure: (refusal: Refusal, service: Service) => object;
  /** How a model is refused that has gone. */
  describeMissing: (model: string, service: Service) => Refusal;
}

/** Where the services have their interfaces, each with its own version. */
const ROOT_RE =
  /^(\/v1|\/v1beta\/openai|\/api\/paas\/v4|\/client\/v4\/accounts\/\w+\/ai\/v1)(?=\/)/;

/** A server that answers as the remote providers and the local model server do, from a script. */
export async function startAiProvider(options: ProviderOptions) {
  const questions: ProviderQuestion[] = [];
  const server = createServer(async (request, response) => {
    const path = request.url ?? "";
    // "/v1/models?limit=5" gives the place "/models" and the query "limit=5". The root is cut off
    // so that one comparison serves the services' different addresses.
    const [place, query] = path.replace(ROOT_RE, "").split("?");
    const { headers } = request;
    // Both protocols list models at the same place, so there the key's header has to tell which
    // one is spoken.
    const protocol = path === "/v1/messages" || headers["x-api-key"] ? messages : chatCompletions;
    // Listened for before the body is awaited, so that a connection which breaks meanwhile still
    // resolves it.
    const ended = new Promise<void>((resolve) => response.on("close", () => resolve()));
    // A body that can't be parsed becomes `null` and is refused further down, after it has been
    // recorded.
    const body: Body = request.method === "POST" ? await json(request).catch(() => null) : null;
    const question = { path, headers, body, ended };
    // Comes before every check, so a test also finds the requests that were refused.
    questions.push(question);
    const { key = "test-key", models } = options;
    // The first of the configured models decides, as a request for the list has no body to name
    // one.
    const service = findService(models?.[0] ?? body?.model ?? "");

    const refuse = (refusal: Refusal) => {
      response.writeHead(refusal.status, {
        "content-type": refusal.page ? "text/html" : "application/json",
        ...refusal.headers,
      });
      response.end(refusal.page ?? JSON.stringify(protocol.describeFailure(refusal, service)));
    };
    // Either header will do, whichever protocol is spoken.
    const isKeyRight =
      key === null || headers["x-api-key"] === key || headers.authorization === `Bearer ${key}`;
    // Answered ahead of the key check, so it needs no key.
    if (path === "/health") return response.end('{"status":"ok"}');
    if (!isKeyRight) return refuse({ status: 401, message: "invalid x-api-key" });
    if (place === "/models") {
      // The Messages API hands out its list in pages, 20 entries unless asked otherwise: with 25
      // models and no limit, the last five are missing from the answer. Chat completions get the
      // whole list.
      const limit = Number(new URLSearchParams(query).get("limit") ?? 20);
      const all = models?.map((id, created) => ({ id, created })) ?? MODELS;
      const data = protocol === messages ? all.slice(0, limit) : all;
      return response.end(JSON.stringify(service.list?.(all) ?? { data }));
    }
    if (path !== "/v1/messages" && place !== "/chat/completions") {
      return refuse({ status: 404, message: `Unknown request URL: ${path}` });
    }
    // Without a configured list no model counts as missing, and any name is answered.
    if (models && !models.includes(body?.model)) {
      return refuse(protocol.describeMissing(body?.model, service));
    }
    // Looked for before the script is asked, so a faulty request uses up none of a test's prepared
    // answers.
    const fault = body ? protocol.findFault(body, headers) : "The body is not valid JSON.";
    if (fault) return refuse(typeof fault === "string" ? { status: 400, message: fault } : fault);
    const answer = options.answer(question);
    if (!Array.isArray(answer)) return refuse(answer);
    await send(protocol.stream(answer, body), response, options.pauseMs ?? 0);
  });
  await new Promise<void>((resolve) => server.listen(options.port ?? 0, "127.0.0.1", resolve));
  // A reply that fell silent keeps its connection open, and `close` by itself would wait for it to
  // end.
  endAfterwards(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  return { address: `http://127.0.0.1:${port}`, questions };
}

async function send(
  frames: Iterable<Frame>,
  response: ServerResponse,
  pauseMs: number,
): Promise<void> {
  // With this the status is settled, so whatever fails later can only be told within the stream.
  response.writeHead(200, { "content-type": "text/event-stream" });
  for (const frame of frames) {
    // Silence leaves the response open without an end. A client that has gone away stops the
    // script here too.
    if (response.destroyed || frame === "fall silent") return;
    if (frame === "hang up") {
      response.write("\n", () => response.destroy()); // what was said before has left by then
      return;
    }
    // Goes on to the regular `end` below, so the client gets a complete HTTP response that merely
    // lacks the protocol's last events. After "hang up" the connection itself breaks.
    if (frame === "end early") break;
    if (typeof frame === "string") response.write(frame);
    // Scripted waits come on top of the pause, which follows each written frame.
    const waitMs = typeof frame === "string" ? pauseMs : frame.waitMs;
    if (waitMs > 0) await sleep(waitMs);
  }
  response.end();
}

/**
 * The second entry has nothing but an id, so readers of the list also meet a model without a name
 * or sizes.
 */
const MODELS = [
  {
    id: "gpt-shepherd",
    display_name: "Shepherd",
    max_input_tokens: 200_000,
    context_length: 9000,
  },
  { id: "embedding-lamb" },
];

const chatCompletions: Protocol = {
  // The first fault found is the answer. General rules come before those of the service, whose own
  // check can therefore rely on them, for instance on `tools` never being empty.
  findFault({ model, messages: history, tools, tool_choice: choice, ...rest }) {
    if (tools?.length === 0) return "[] is too short - 'tools'";
    // Gives -1 when no description is too long and `undefined` without tools; neither passes the
    // comparison below.
    const long = tools?.findIndex(
      ({ function: { description } }: Body) => description.length > 1024,
    );
    if (long >= 0) return `Invalid 'tools[${long}].function.description': string too long.`;
    if (choice && !tools) return "'tool_choice' is only allowed when 'tools' are specified.";
    // A system message may stand at the very beginning, hence the first one is skipped.
    if (history.slice(1).some(({ role }: Body) => role === "system")) {
      return "System message must be at the beginning.";
    }
    const service = findService(model);
    // The members taken apart above are no longer in `rest`, which is why the list of known ones
    // doesn't name them.
    const strange = findStrangeMember(rest, REQUEST_MEMBERS);
    if (strange) return `Unrecognized request argument supplied: ${strange}`;
    // Ids of the calls that the latest assistant message made and that no tool message has
    // answered yet.
    let open: string[] = [];
    for (const message of history) {
      // The member for thoughts is accepted by the service that uses it; sent to another one, the
      // same history is refused.
      const other = findStrangeMember(message, [...MESSAGE_MEMBERS, service.thoughts ?? ""]);
      if (other) return `Additional properties are not allowed ('${other}' was unexpected)`;
      if (message.role === "tool") {
        if (!open.includes(message.tool_call_id)) return "'tool' answers no preceding tool call.";
        // Once answered, an id is closed, so a second answer to the same call is a fault.
        open = open.filter((id) => id !== message.tool_call_id);
      } else if (open.length > 0) break;
      else open = (message.tool_calls ?? []).map(({ id }: { id: string }) => id);
    }
    // Reached at the end of the history or as soon as another message comes too early. After calls
    // "a" and "b", an answer to "a" and then a user message, "b" is still open and is named here.
    if (open.length > 0) {
      return `These tool_call_ids did not have response messages: ${open.join(", ")}`;
    }
    // Put together again, as the service's check looks at the whole request.
    const asked = { model, messages: history, tools, tool_choice: choice, ...rest };
    return service.findFault?.(asked) ?? null;
  },

  *stream(steps, { model }) {
    const service = findService(model);
    const chunk = (delta: object, finish_reason: string | null = null) =>
      dataLine({ object: "chat.completion.chunk", choices: [{ index: 0, delta, finish_reason }] });
    // Gathered beforehand, because the calls go out together where the first of them stands.
    const calls = stepsWith(steps, "call");
    // A line that starts with a colon is a comment in an event stream; a client has to pass over
    // it.
    yield ": PROCESSING\n\n";
    yield chunk({ role: "assistant", content: "" });
    for (const step of steps) {
      if (typeof step === "string" || "waitMs" in step) yield step;
      else if ("think" in step) {
        // Where the service has no form for thoughts, the step sends nothing.
        for (const delta of service.think?.(step.think) ?? []) yield chunk(delta);
      } else if ("say" in step) {
        for (const text of pieces(step.say)) yield chunk(service.say?.(text) ?? { content: text });
      } else if ("decline" in step) {
        for (const refusal of pieces(step.decline ?? "")) yield chunk({ refusal });
      } else if ("fail" in step) {
        const error = { code: 500, message: step.fail };
        yield step.asLine ? `error: ${JSON.stringify(error)}\n\n` : dataLine({ error });
        // A failed reply gets no finish reason, no usage and no "[DONE]".
        return;
      } else if (step === calls[0]) {
        // Runs for the first call alone. Later calls match no branch and send nothing here, nor do
        // the steps that are read after the loop.
        const fragments = service.call?.(calls) ?? interleaved(calls);
        for (const fragment of fragments) yield chunk({ tool_calls: [fragment] });
      }
    }
    const isCutShort = stepsWith(steps, "cutShort").length > 0;
    const [broken] = stepsWith(steps, "breakOff");
    // Want of room outranks calls, so a reply can be cut short after a call has begun. A
    // `breakOff` outranks both.
    const end = isCutShort ? "length" : calls.length > 0 ? "tool_calls" : "stop";
    yield chunk({}, broken?.breakOff ?? end);
    const { input, output } = countTokens(steps);
    // The usage comes after the finish reason, in a chunk whose `choices` are empty: a client must
    // not count on a first choice.
    yield dataLine({ choices: [], usage: { prompt_tokens: input, completion_tokens: output } });
    yield "data: [DONE]\n\n";
  },

  describeFailure: ({ message = "", code }, service) =>
    service.describeFailure?.(message) ?? { error: { message, code } },

  describeMissing: (model, service) =>
    service.describeMissing?.(model) ?? {
      status: 404,
      message: `The model \`${model}\` does not exist or you do not have access to it.`,
      code: "model_not_found",
    },
};

const REQUEST_MEMBERS = [
  ...["stream", "stream_options", "temperature", "max_tokens", "max_completion_tokens"],
  "reasoning_effort",
];
const MESSAGE_MEMBERS = ["role", "content", "tool_calls", "tool_call_id"];

function findStrangeMember(record: object, known: readonly string[]): string | undefined {
  return Object.keys(record).find((name) => !known.includes(name));
}

/** What sets one service apart from others that speak the same protocol. */
interface Service {
  /**
   * Tested against the model's name as the request has it, with any prefix of the router or proxy.
   */
  models: RegExp;
  /** The member of a message in which thoughts come, and have to come back. */
  thoughts?: string;
  /** The pieces in which a thought comes. The models of other services keep theirs to themselves. */
  think?: (thought: string) => object[];
  say?: (text: string) => object;
  /** The fragments in which calls come. */
  call?: (calls: CallStep[]) => object[];
  /** What it refuses besides. */
  findFault?: (body: Body) => string | Refusal | null;
  describeFailure?: (message: string) => object;
  describeMissing?: (model: string) => Refusal;
  list?: (models: object[]) => object;
}

/**
 * The first match wins, so a pattern that covers part of another's names has to stand before it. A
 * name that nobody matches gets a service without peculiarities.
 */
function findService(model: string): Service {
  return SERVICES.find(({ models }) => models.test(model)) ?? { models: /./ };
}

const SERVICES: Service[] = [
  {
    models: /(^|\/)(gpt-[56]|chat-latest)/,
    findFault({ model, tools, ...rest }) {
      if ("max_tokens" in rest) {
        return "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.";
      }
      if (/gpt-(5\.6|6)/.test(model) && tools && rest.reasoning_effort !== "none") {
        return `Function tools with reasoning_effort are not supported for ${model}. Please set reasoning_effort to 'none'.`;
      }
      // Together with the check above, this leaves gpt-6 no way to be offered tools: with them it
      // wants "none", which it refuses.
      if (/gpt-6/.test(model) && rest.reasoning_effort === "none") {
        return "Unsupported value: 'reasoning_effort' does not support 'none' with this model.";
      }
      return null;
    },
  },
  {
    models: /^(mistral|magistral)/,
    // Thoughts come inside `content`, as a list of typed parts, so a client can't take `content`
    // for a string.
    think: (thought) =>
      pieces(thought).map((text) => ({
        content: [{ type: "thinking", thinking: [{ type: "text", text }] }],
      })),
    say: (text) => ({ content: [{ type: "text", text }] }),
    findFault({ messages: history, stream_options }) {
      if (stream_options) return "body.stream_options: Extra inputs are not permitted";
      const roles: string[] = history.map(({ role }: Body) => role);
      // With the roles user, assistant, tool, user the last one is at fault: after a tool's result
      // the assistant has to speak first.
      const wrong = roles.findIndex(
        (role, i) => roles[i - 1] === "tool" && !["tool", "assistant"].includes(role),
      );
      return wrong < 0 ? null : `Unexpected role '${roles[wrong]}' after role 'tool'`;
    },
    // The message stands at the top level, with no `error` object around it.
    describeFailure: (message) => ({ object: "error", message }),
    describeMissing: (model) => ({ status: 400, message: `Invalid model: ${model}` }),
    /** One model under several names. */
    list: (models) => ({ data: models.map((model) => ({ ...model, name: "mistral-large-2512" })) }),
  },
  {
    models: /gemma/, // calls no tools, whoever offers it
    findFault({ model, tools, messages: history }) {
      // The same models are refused differently depending on the name's prefix. Under "models/"
      // even a system message is a fault, whether or not tools are offered.
      if (model.startsWith("models/") && history[0].role === "system") {
        return `Developer instruction is not enabled for ${model}`;
      }
      if (!tools) return null;
      if (model.startsWith("models/")) return `Function calling is not enabled for ${model}`;
      return model.startsWith("google/") // through OpenRouter
        ? { status: 404, message: "No endpoints found that support tool use." }
        : `registry.ollama.ai/library/${model} does not support tools`;
    },
  },
  {
    models: /^qwen\//, // through OpenRouter
    findFault({ tool_choice: choice }) {
      const message = "No endpoints found that support the provided 'tool_choice' value.";
      return choice === "none" ? { status: 404, message } : null;
    },
  },
  { models: /-Turbo$/, list: (models) => models }, // Together AI
  {
    models: /^(deepseek|kimi)/,
    thoughts: "reasoning_content",
    think: (thought) => pieces(thought).map((text) => ({ reasoning_content: text })),
    // A request that leaves the temperature out counts as 1 and passes.
    findFault({ model, messages: history, temperature = 1 }) {
      if (/^kimi/.test(model) && temperature !== 1) {
        return "invalid temperature: only 1 is allowed for this model";
      }
      // Concerns messages with tool calls; other messages may come back without their thoughts.
      return history.some((message: Body) => message.tool_calls && !message.reasoning_content)
        ? "The `reasoning_content` in the thinking mode must be passed back to the API."
        : null;
    },
  },
  {
    models: /^anthropic\/claude/, // through a proxy
    findFault({ messages: history, tools, temperature }) {
      // A history with tool results needs the tools declared again, even when no further call is
      // wanted.
      if (!tools && history.some(({ role }: Body) => role === "tool")) {
        return "Anthropic expects the `tools=` param to be passed in.";
      }
      return temperature === undefined ? null : "`temperature` is deprecated for this model.";
    },
  },
  {
    models: /^gpt-4-turbo/,
    findFault: ({ max_tokens: limit }) =>
      limit > 4096
        ? `max_tokens is too large: ${limit}. This model supports at most 4096 completion tokens, whereas you provided ${limit}.`
        : null,
  },
  {
    models: /^llama-3\.3-70b-versatile/, // Groq's free plan
    findFault({ model, messages: history, max_tokens: limit, tool_choice: choice }) {
      // Forbidding calls by `tool_choice` isn't enough here: the last message has to say so in
      // words, else the model is taken to have called a tool anyway.
      const isTold = /(no more|stop calling) tools/i.test(history.at(-1).content);
      if (choice === "none" && !isTold) return "Tool choice is none, but model called a tool";
      // Four characters of the history's JSON count as a token, and the room asked for the reply
      // is added in full. 40,000 characters with a limit of 2,000 make 12,000 and just pass; a
      // limit of 2,001 is refused with 413.
      const tokens = Math.ceil(JSON.stringify(history).length / 4) + limit;
      if (tokens <= 12_000) return null;
      const message = `Request too large for model \`${model}\` in organization \`org_1\` service tier \`on_demand\` on tokens per minute (TPM): Limit 12000, Requested ${tokens}, please reduce your message size and try again. Need more tokens? Upgrade to Dev Tier today at https://console.groq.com/settings/billing`;
      return { status: 413, message, code: "rate_limit_exceeded" };
    },
  },
  {
    models: /^(models\/)?gemini/,
    /** Only the first of several calls is signed, here in a piece of its own. */
    call(calls) {
      // The index is dropped, so a client can't sort the pieces by it: the signature belongs to
      // the call that came just before.
      const [first, ...others] = wholeCalls(calls).map(({ index, ...call }) => call);
      return [first ?? {}, { extra_content: SIGNATURE }, ...others];
    },
    // The error comes wrapped in an array.
    describeFailure: (message) => [{ error: { message } }],
    describeMissing: (model) => ({
      status: 404,
      message: `models/${model} is not found for API version v1main, or is not supported for generateContent. Call ListModels to see the list of available models and their supported methods.`,
    }),
    findFault({ messages: history }) {
      // Looks at the first call of each message, the one that was signed; a message without calls
      // passes.
      const isUnsigned = ({ tool_calls: [first] = [] }: Body) =>
        first && first.extra_content?.google?.thought_signature !== "c2hlZXA=";
      return history.some(isUnsigned)
        ? "Function call is missing a thought_signature in functionCall parts."
        : null;
    },
  },
  { models: /^qwen3:8b/, call: wholeCalls }, // Ollama's older versions
  {
    models: /^google\/gemini-3/, // through a router
    thoughts: "reasoning_details",
    // The text pieces share index 0 with the signature, which follows them with an empty text, and
    // the encrypted part has index 1. A client has to merge them by index to send back what the
    // check below accepts.
    think: (thought) => [
      ...pieces(thought).map((text) => ({
        reasoning_details: [{ type: "reasoning.text", text, index: 0 }],
      })),
      {
        reasoning_details: [
          { type: "reasoning.text", text: "", signature: sign(thought, {}), index: 0 },
          { type: "reasoning.encrypted", data: "c2hlZXA=", index: 1 },
        ],
      },
    ],
    findFault({ messages: history }) {
      const calling = history.filter((message: Body) => message.tool_calls);
      // The signature covers the whole thought, so it fits only when the pieces were joined
      // without loss into the first entry, with the encrypted part as the second.
      const isWhole = ({ reasoning_details: [said, hidden] = [] }: Body) =>
        said?.signature === sign(said?.text, {}) && hidden?.data === "c2hlZXA=";
      return calling.every(isWhole) ? null : "Function call is missing a thought_signature.";
    },
  },
  {
    models: /^minimax/,
    // Thoughts arrive as ordinary content between tags. Since pieces hold five characters, the
    // opening tag is split into "<thin" and "k>" with what follows, and a client must recognise it
    // across pieces.
    think: (thought) =>
      pieces(`<think>\n${thought}\n</think>\n\n`).map((text) => ({ content: text })),
  },
];

/**
 * Shared by all servers of the process, so ids stay distinct across replies too.
 */
let callCount = 0;
/** No provider gives the same id twice. */
const newCallId = () => `call_${++callCount}`;

type CallStep = Extract<Step, { call: unknown }>;

/**
 * The check for Gemini compares with the same text, so the two must change together.
 */
const SIGNATURE = { google: { thought_signature: "c2hlZXA=" } };

/** Each call in one piece, and as if it were the first. */
function wholeCalls(calls: CallStep[]) {
  // An id from the script takes precedence; a new one is drawn only when there is none.
  return calls.map(({ call: name, args, id = newCallId() }) => {
    const called = { name, arguments: argumentText(args) };
    return { index: 0, id, type: "function", function: called };
  });
}

function* interleaved(calls: CallStep[]) {
  // Arguments that make two pieces and others that make one go out as first, second, first: each
  // round sends one piece of every call that has any left. These fragments carry just the index,
  // as id and name were sent at the start.
  const args = calls.map(({ args }) => pieces(argumentText(args)));
  for (const [index, { call: name, id = newCallId() }] of calls.entries()) {
    yield { index, id, type: "function", function: { name, arguments: "" } };
  }
  for (let i = 0; args.some((parts) => i < parts.length); i++) {
    for (const [index, parts] of args.entries()) {
      if (i < parts.length) yield { index, function: { arguments: parts[i] } };
    }
  }
}

const messages: Protocol = {
  // What isn't named here or in the list below is refused, so members that belong to chat
  // completions are a fault.
  findFault({ messages: history, system, tools, max_tokens: limit, ...rest }, headers) {
    if (!headers["anthropic-version"]) return "anthropic-version: header is required";
    const strange = findStrangeMember(rest, ["model", "stream", "tool_choice"]);
    if (strange) return `${strange}: Extra inputs are not permitted`;
    if (!limit) return "max_tokens: Field required";
    for (const [i, { role, content }] of history.entries()) {
      if (!["user", "assistant"].includes(role)) return `messages.${i}: Unexpected role "${role}"`;
      // A plain string is treated as a single text block, so the rules for blocks hold for it as
      // well.
      const blocks: Body[] =
        typeof content === "string" ? [{ type: "text", text: content }] : content;
      if (blocks.some(({ type, text }) => type === "text" && !text?.trim())) {
        return `messages.${i}: text content blocks must be non-empty`;
      }
      const used = blocks.filter(({ type }) => type === "tool_use").map(({ id }) => id);
      const next = history[i + 1]?.content ?? [];
      // The next content may be a string; its characters have no `tool_use_id`, so it answers
      // nothing. The same goes for a missing next message, as results must follow directly.
      const answered = Array.from(next, (block: Body) => block.tool_use_id);
      const open = used.filter((id) => !answered.includes(id));
      if (open.length > 0) return `messages.${i}: tool_use without tool_result: ${open.join(", ")}`;
      if (used.length > 0 && !tools) return "Requests which include tool_use must define tools";
      // Everything that came before the message. A reply signed when the request held three
      // messages returns as the one at index 3, and the slice gives the same three again.
      const before = { system, messages: history.slice(0, i) };
      // Also covers the kinds of the blocks before it in the message. A changed system prompt, an
      // edited earlier message or a block left out therefore spoils the signature.
      const isChanged = ({ type, thinking, signature }: Body, at: number) =>
        type === "thinking" &&
        signature !== sign(thinking, { ...before, types: typesOf(blocks.slice(0, at)) });
      if (blocks.some(isChanged)) {
        return `messages.${i}: \`thinking\` blocks in the latest assistant message cannot be modified`;
      }
    }
    return null;
  },

  *stream(steps, { system, messages: history }) {
    const event = (type: string, fields: object) =>
      `event: ${type}\n${dataLine({ type, ...fields })}`;
    const { input, output } = countTokens(steps);
    // Half of the input, rounded down, is reported as read from the cache: 120 becomes 60 and 60.
    // A client has to add the two for the full count.
    const cached = Math.floor(input / 2);
    const usage = { input_tokens: input - cached, cache_read_input_tokens: cached };
    yield event("message_start", { message: { role: "assistant", content: [], usage } });
    yield event("ping", {});

    let index = 0;
    // The opening of every block so far; later thoughts are signed with their types.
    const sent: Body[] = [];
    // All events of one block carry the same index, which therefore moves on only after the stop.
    function* block(content_block: object, deltas: object[]) {
      sent.push(content_block);
      yield event("content_block_start", { index, content_block });
      for (const delta of deltas) yield event("content_block_delta", { index, delta });
      yield event("content_block_stop", { index });
      index++;
    }
    for (const step of steps) {
      if (typeof step === "string" || "waitMs" in step) yield step;
      else if ("think" in step) {
        // Signed before the block joins `sent`, so that `types` names the earlier blocks alone.
        // The members must keep the order that `findFault` uses, since their JSON text is hashed.
        const signature = sign(step.think, { system, messages: history, types: typesOf(sent) });
        yield* block({ type: "thinking", thinking: "", signature: "" }, [
          ...pieces(step.think).map((thinking) => ({ type: "thinking_delta", thinking })),
          { type: "signature_delta", signature },
        ]);
      } else if ("say" in step) {
        const deltas = pieces(step.say).map((text) => ({ type: "text_delta", text }));
        yield* block({ type: "text", text: "" }, deltas);
      } else if ("call" in step) {
        const { call: name, args, id = newCallId() } = step;
        // The first piece is empty, so a client must not try to parse the arguments before the
        // block has ended.
        const parts = ["", ...pieces(argumentText(args))];
        yield* block(
          { type: "tool_use", id, name, input: {} },
          parts.map((partial_json) => ({ type: "input_json_delta", partial_json })),
        );
      } else if ("fail" in step) {
        yield event("error", { error: { type: "api_error", message: step.fail } });
        // Neither a stop reason nor "message_stop" follows an error.
        return;
      }
    }
    const hasCalls = stepsWith(steps, "call").length > 0;
    const [cut] = stepsWith(steps, "cutShort");
    const [refusal] = stepsWith(steps, "decline");
    const end = hasCalls ? "tool_use" : "end_turn";
    // Tests for the step, not for its reason: declining with `null` is a refusal all the same. It
    // outranks a cut, which in turn outranks calls.
    const delta = refusal
      ? { stop_reason: "refusal", stop_details: { type: "refusal", explanation: refusal.decline } }
      : { stop_reason: CUTS.get(cut?.cutShort) ?? end, stop_details: null };
    yield event("message_delta", { delta, usage: { output_tokens: output } });
    yield event("message_stop", {});
  },

  // The code goes into the error's `type`, where this protocol has its machine-readable reason.
  describeFailure: ({ message = "", code = "api_error" }) => ({
    type: "error",
    error: { type: code, message },
  }),

  describeMissing: (model) => ({
    status: 404,
    message: `model: ${model}`,
    code: "not_found_error",
  }),
};

function typesOf(blocks: Body[]): string[] {
  return blocks.map(({ type }) => type);
}

/**
 * Without a `cutShort` step the lookup finds nothing, and the ordinary end applies.
 */
const CUTS = new Map<unknown, string>([
  [true, "max_tokens"],
  ["full", "model_context_window_exceeded"],
]);

/** What was thought counts only after the same words as then. */
function sign(thinking: string, before: object): string {
  // The same input gives the same text each time, so a signature can be checked by computing it
  // again and none has to be stored.
  return createHash("sha256")
    .update(JSON.stringify([thinking, before]))
    .digest("base64");
}

function dataLine(payload: object): string {
  // The JSON has its line breaks escaped and so stays on one line; the blank line ends the event.
  return `data: ${JSON.stringify(payload)}\n\n`;
}

/** As models write: a few letters at a time. */
function pieces(text: string): string[] {
  // The `u` flag counts whole code points, so an emoji is never torn in two. "Shepherd" gives
  // "Sheph" and "erd", an empty text no piece at all.
  return text.match(/[\s\S]{1,5}/gu) ?? [];
}

function argumentText(args: CallStep["args"]): string {
  // A string goes out untouched, which lets a script send arguments that aren't valid JSON. Left
  // out, they are "{}".
  return typeof args === "string" ? args : JSON.stringify(args ?? {});
}

function stepsWith<Key extends string>(steps: Step[], key: Key) {
  type Wanted = Extract<Step, Record<Key, unknown>>;
  // Steps that are plain strings are sorted out first, as `in` throws on them.
  return steps.filter((step): step is Wanted => typeof step === "object" && key in step);
}

function countTokens(steps: Step[]): { input: number; output: number } {
  // The first such step counts, wherever it stands in the script.
  return stepsWith(steps, "tokens")[0]?.tokens ?? { input: 120, output: 34 };
}
