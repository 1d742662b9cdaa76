/*
 * Runs whole turns of the registered providers against a scripted server and checks both ends: the
 * questions that arrive there, and the reply, events or failure that come back. A test calls
 * startProvider first, which stores key, model and address, and may then change the settings or
 * mocks before it asks. Where a test replaces fetch, the scripted server is bypassed and the mock
 * supplies the answer. Turns of one startProvider call share the list of events and the abort
 * signal.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { AiChatEvent, ChatMessage } from "../../../shared/ai/chat";
import {
  type ProviderQuestion,
  type Refusal,
  type Step,
  startAiProvider,
} from "../../../test/harness/ai-provider";
import { makeRandom } from "../../../test/harness/random";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { setAppFolders } from "../../frame/folders";
import { ensureLlamaServerRunning, explainServerEnd } from "../../llama/server";
import { updateSettings } from "../../settings/store";
import * as credentials from "../credentials";
import { providerRegistry, type TurnInput, type TurnResult } from "../turn";
import { registerProviders } from "./all";

// Vitest lifts these mocks above the imports, so the credentials module already gets the keychain
// in memory and no test key reaches the one of the machine.
vi.mock("@napi-rs/keyring", () => import("../../../test/harness/memory-keychain"));
// The start of the server has no result here, since the address differs for each provider started;
// startProvider supplies it. An explanation of null leaves the message of the broken reply as it
// is.
vi.mock("../../llama/server", () => ({
  ensureLlamaServerRunning: vi.fn(),
  explainServerEnd: vi.fn(async () => null),
}));
// With one tool on offer, a question with enableTools carries a tools field, which the tests on
// refused tools look for and expect to disappear.
vi.mock("../tools/catalogue", () => ({
  offeredTools: () => [{ name: "read_note", description: "Reads.", parameters: {} }],
}));

/**
 * Some scripted failures quote this key, so that the tests can tell whether it was cut out of the
 * message that the person reads.
 */
const KEY = "sk-of-the-person";
const question: ChatMessage[] = [
  { role: "system", content: "You help." },
  { role: "user", content: "Who is my shepherd?" },
];

registerProviders();

// Must run before startProvider, which writes settings and credentials: a fresh folder for each
// test keeps them apart.
beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: folder });
});

/** A provider with a key in its place, and a way to ask it. */
async function startProvider(
  id: string,
  answer: (question: ProviderQuestion) => Step[] | Refusal,
  pauseMs = 0,
) {
  // The local server is started without a key, and no credential is stored for it.
  const key = id === "llama" ? null : KEY;
  const { address, questions } = await startAiProvider({ key, answer, pauseMs });
  if (key) await credentials.add(id, "Home", key);
  await updateSettings(({ ai }) => {
    ai.defaultModel = "shepherd";
    // The slash at the end is deliberate: requests must cope with it, and the test of endpoint
    // paths replaces it with its own path. For an id without an entry, the assignment lands on a
    // throwaway object.
    Object.assign(ai.providers[id] ?? {}, { baseUrl: `${address}/` });
  });
  // The local provider learns its address and model from this result. A test that wants another
  // result has to set it after startProvider, or it is overwritten here.
  vi.mocked(ensureLlamaServerRunning).mockResolvedValue({ baseUrl: address, modelId: "tiny" });

  // Events pile up over all turns asked through this provider. A test that compares turns has to
  // empty the list in between.
  const events: AiChatEvent[] = [];
  const abort = new AbortController();
  // Fields of the input replace the defaults one by one, so a test names only what matters to it,
  // such as another history.
  const ask = (input: Partial<TurnInput> = {}): Promise<TurnResult> =>
    providerRegistry.get(id).runTurn(
      {
        conversationId: "c",
        messages: question,
        enableTools: true,
        temperature: 0.7,
        maxTokens: 1024,
        ...input,
      },
      { signal: abort.signal, emit: (event) => events.push(event) },
    );
  return { ask, events, questions, abort };
}

const BOTH = ["anthropic", "openai-compat"];
const ALL = [...BOTH, "llama"];

test.each(ALL)("%s: a reply of words and calls comes back whole, and in pieces", async (id) => {
  const { ask, events } = await startProvider(id, () => [
    { say: "The Lörd 🐑 is my shepherd" },
    { call: "read_note", args: { path: "Psalm 23.md" }, id: "a" },
    { call: "list_notes", args: "", id: "b" },
    { call: "read_note", args: { path: "John 10.md" }, id: "c" },
  ]);
  // Arguments stay the JSON text that was streamed, unparsed. A call without any keeps an empty
  // string and is not dropped, as the reply came to its proper end.
  expect(await ask()).toEqual({
    text: "The Lörd 🐑 is my shepherd",
    toolCalls: [
      { id: "a", name: "read_note", arguments: '{"path":"Psalm 23.md"}' },
      { id: "b", name: "list_notes", arguments: "" },
      { id: "c", name: "read_note", arguments: '{"path":"John 10.md"}' },
    ],
    finishReason: "tool_calls",
    inputTokens: 120,
    outputTokens: 34,
  });
  // Other events count as empty strings: they add nothing to the joined text but keep their place
  // in the list, so its length is that of all events.
  const texts = events.map((event) => (event.kind === "text-delta" ? event.text : ""));
  expect(texts.join("")).toBe("The Lörd 🐑 is my shepherd");
  expect(texts.length).toBeGreaterThan(4);
  // Despite the name of the event, args holds all the text of the arguments so far, not just what
  // is new. It grows here from nothing to 5 characters and then to 10, and the last event has the
  // whole.
  const args = events.flatMap((event) =>
    event.kind === "tool-call-arg-delta" && event.callId === "a" ? [event.args] : [],
  );
  expect(args.slice(0, 3)).toEqual(["", '{"pat', '{"path":"P']);
  expect(args.at(-1)).toBe('{"path":"Psalm 23.md"}');
  // A call without arguments must still be announced, or whoever listens to the events would not
  // hear of it before the turn ends.
  expect(events).toContainEqual({
    kind: "tool-call-arg-delta",
    conversationId: "c",
    callId: "b",
    name: "list_notes",
    args: "",
  });
});

// Compare the call "b" of the test before: empty arguments are kept when the reply ends properly.
// When it is cut short, they mean that the arguments never came, and such a call must not be run.
test.each(ALL)("%s: a call that is cut before its arguments began is dropped", async (id) => {
  const { ask } = await startProvider(id, () => [
    { say: "The" },
    { call: "read_note", args: "" },
    { cutShort: true },
  ]);
  expect(await ask()).toMatchObject({ text: "The", toolCalls: [], finishReason: "length" });
});

// The umlauts, the dash and the sheep take two to four bytes each in UTF-8, so some cuts fall
// inside a character, others inside a line or between events.
test.each(BOTH)("%s: a stream gives the same turn wherever it is cut", async (id) => {
  const { ask, events } = await startProvider(id, () => [
    { think: "Ein Psalm über Schafe 🐑" },
    { say: "Der HERR ist mein Hirte 🐑" },
    { call: "read_note", args: { path: "Psalm 23 – Hirte.md" } },
    { call: "list_notes" },
  ]);
  // Kept before the spy takes its place; calling fetch inside the mock would call the mock again.
  const realFetch = fetch;
  let bytes = new Uint8Array();
  // Only the first turn reaches the server. Its answer is read to the end and kept as bytes, which
  // the later turns get again in other pieces.
  const send = vi.spyOn(globalThis, "fetch").mockImplementation(async (...request) => {
    bytes = new Uint8Array(await (await realFetch(...request)).arrayBuffer());
    return new Response(bytes);
  });
  // Registered at once, so that the real fetch comes back even when an expectation below fails.
  onTestFinished(() => void send.mockRestore());
  // The properties are evaluated in order, so the list is emptied after the turn is over, and the
  // next turn starts with none.
  const whole = { reply: await ask(), events: events.splice(0) };

  for (let seed = 1; seed <= 100; seed++) {
    // Each turn needs a new Response, as a body can be read only once. This also replaces the
    // implementation above, so the server isn't asked again.
    send.mockResolvedValue(new Response(cutAtRandom(bytes, seed)));
    expect({ reply: await ask(), events: events.splice(0) }, `seed ${seed}`).toEqual(whole);
  }
});

/** Hands over pieces of 1 to 60 bytes. */
function cutAtRandom(bytes: Uint8Array, seed: number): ReadableStream<Uint8Array> {
  const random = makeRandom(seed);
  let position = 0;
  return new ReadableStream({
    pull(controller) {
      // A random value of 0 gives a piece of 1 byte, and one just below 1 gives 60. The 1 matters:
      // without it a piece could be empty and the position would stand still.
      const end = position + 1 + Math.floor(random() * 60);
      // The end may lie beyond the bytes, as slice stops at the last one. With 100 bytes and cuts
      // at 60 and 105, the second piece has 40, and the stream closes in the same call.
      controller.enqueue(bytes.slice(position, end));
      position = end;
      if (end >= bytes.length) controller.close();
    },
  });
}

// In these cases the server has accepted the question and fails while it replies. A second try
// could repeat words that the person has already seen, so exactly one question may arrive, even if
// no piece came.
test.each<[string, Step[], string]>([
  [
    "reports an error",
    [{ say: "The" }, { fail: `Overloaded ${KEY}` }],
    "reported an error: Overloaded",
  ],
  ["begins with an error", [{ fail: "Overloaded" }], "reported an error: Overloaded"],
  ["hangs up", [{ say: "The" }, "hang up"], "broke off its reply"],
  ["hangs up at once", ["hang up"], "broke off its reply"],
  ["ends before the reply is over", [{ say: "The" }, "end early"], "broke off its reply"],
])(
  "a provider %s that it fails: once asked, and told without the key",
  async (_what, steps, message) => {
    for (const id of ALL) {
      const { ask, questions } = await startProvider(id, () => steps);
      const failure = await ask().catch((error) => error);
      expect(failure.message).toContain(message);
      // The local provider was given no key, so there is nothing it could take out of the message.
      if (id !== "llama") expect(failure.message).not.toContain(KEY);
      expect(questions).toHaveLength(1);
    }
  },
);

test.each<[string, object, string]>([
  ["an error", { error: { message: `No balance on ${KEY}` } }, "an error: No balance on …"],
  ["a whole reply", { choices: [{ message: {} }] }, "doesn't send its replies piece by piece"],
])("%s in one piece, with status 200, is told", async (_what, said, message) => {
  const { ask } = await startProvider("openai", () => []);
  // Indented JSON spreads over several lines, none of which begins with "data:". They reach
  // streamReply as other text, which is parsed as a whole: an error field gives the first message,
  // any other object the second.
  const answer = new Response(JSON.stringify(said, null, 2));
  const send = vi.spyOn(globalThis, "fetch").mockResolvedValue(answer);
  onTestFinished(() => void send.mockRestore());
  await expect(ask()).rejects.toThrow(message);
});

// Each function turns the first question into the one that the model accepts. The rest of the body
// has to stay as it was, so a correction that drops more than needed fails too.
test.each<[string, (body: ProviderQuestion["body"]) => object]>([
  ["mistral-large-latest", ({ stream_options, ...body }) => body],
  ["gpt-5.6", (body) => ({ ...body, reasoning_effort: "none" })],
  ["kimi-k2.5", ({ temperature, ...body }) => body],
  ["anthropic/claude-opus-4-7", ({ temperature, ...body }) => body],
  ["chat-latest", ({ max_tokens, ...body }) => ({ ...body, max_completion_tokens: max_tokens })],
  ["gpt-6-astra", (body) => withoutTools(body, "system")],
  ["google/gemma-3-27b-it", (body) => withoutTools(body, "system")],
  ["models/gemma-3-27b-it", (body) => withoutTools(body, "user")],
])("%s refuses the first question as it is, and no later one", async (model, change) => {
  const { ask, questions } = await startProvider("openai-compat", () => [{ say: "Here" }]);
  // Has to come after startProvider, which sets the default model to "shepherd".
  await updateSettings(({ ai }) => void Object.assign(ai, { defaultModel: model }));
  expect((await ask()).text).toBe("Here");
  await ask();
  const [first, ...later] = questions.map(({ body }) => body);
  // The last two questions are the one that succeeded in the first turn and the only one of the
  // second. That they are equal, and that the first isn't repeated, shows that a correction
  // outlasts its turn. A model may need several corrections, so more questions may come before
  // these.
  expect(later.slice(-2)).toEqual([change(first), change(first)]);
  expect(later).not.toContainEqual(first);
});

/** The model hears of it, or it would promise to look things up. */
function withoutTools(
  { tools, tool_choice, messages, ...body }: ProviderQuestion["body"],
  role: string,
) {
  // The notice is appended to the system prompt rather than sent as a message of its own. Where
  // the role is "user", the model takes no system message either, and the same text goes under
  // that role.
  const content = expect.stringMatching(/^You help\.\n\nYou have no tools/);
  return { ...body, messages: [{ role, content }, ...messages.slice(1)] };
}

// The first six messages mean that tools are not supported, in the words of various servers. The
// last four mention tools or calls but complain of something else; dropping the tools there would
// hide the real failure.
test.each([
  ["registry.ollama.ai/library/gemma3:4b does not support tools", "Here"],
  ["deepseek-reasoner does not support Function Calling", "Here"],
  ["No endpoints found that support the provided 'tool_choice' value.", "Here"],
  ["`tool calling` is not supported with this model", "Here"],
  ["Unsupported parameter: 'tools' is not supported with this model.", "Here"],
  ['"auto" tool choice requires --enable-auto-tool-choice to be set', "Here"],
  ["With tools it supports at most 4096 tokens.", undefined],
  ["Invalid 'tools[3].function.description': string too long.", undefined],
  ["Failed to call a function. Please adjust your prompt.", undefined],
  ["This model only supports single tool-calls at once!", undefined],
])("“%s”: asked again without tools, it says %s", async (message, text) => {
  // Refuses as long as the question has tools, so a second question without them succeeds.
  const { ask, questions } = await startProvider("openai-compat", ({ body }) =>
    body.tools ? { status: 400, message } : [{ say: "Here" }],
  );
  // A turn that fails becomes null, whose text is undefined, as the last four rows expect.
  const reply = await ask().catch(() => null);
  expect(reply?.text).toBe(text);
  expect(questions).toHaveLength(text ? 2 : 1);
});

// The turn has to fail although "The" may have arrived already, since a part must not pass for a
// whole reply. The message names the reason that the service gave.
test.each<[string, Step[], string]>([
  ["breaks off", [{ say: "The" }, { breakOff: "error" }], "broke off its reply (error)"],
  ["filters", [{ say: "The" }, { breakOff: "content_filter" }], "(content_filter)"],
  ["declines", [{ decline: "I can't help with that." }], "I can't help with that."],
])("a service that %s gives no whole reply", async (_what, steps, message) => {
  const { ask } = await startProvider("openai-compat", () => steps);
  await expect(ask()).rejects.toThrow(message);
});

// Two turns are asked. The first model takes the larger limit, so its second turn starts with
// 16,384 at once. For the others the larger question brings no reply, although the script would
// say "Here" to it: the cut reply of the first question stands, and the next turn begins at 1024
// again.
test.each<[string, number[], string]>([
  ["deepseek-chat", [1024, 16_384, 16_384], "Here"],
  ["gpt-4-turbo", [1024, 16_384, 1024, 16_384], ""],
  ["llama-3.3-70b-versatile", [1024, 16_384, 1024, 16_384], ""],
])("%s that thinks for too long gets more room if it takes it", async (model, limits, text) => {
  const { ask, questions } = await startProvider("openai-compat", ({ body }) =>
    body.max_tokens > 5000 ? [{ say: "Here" }] : [{ think: "Well" }, { cutShort: true }],
  );
  await updateSettings(({ ai }) => void Object.assign(ai, { defaultModel: model }));
  for (let i = 0; i < 2; i++) {
    expect(await ask()).toMatchObject({ text, finishReason: text === "" ? "length" : "stop" });
  }
  expect(questions.map(({ body }) => body.max_tokens)).toEqual(limits);
});

// A path that is given is kept, whatever its version is called, and loses only its slash at the
// end. Without a path, "/v1" is added.
test.each([
  ["/v1beta/openai/", "/v1beta/openai"],
  ["/api/paas/v4", "/api/paas/v4"],
  ["/client/v4/accounts/a1/ai/v1", "/client/v4/accounts/a1/ai/v1"],
  ["/v1/", "/v1"],
  ["", "/v1"],
])("an endpoint at “%s” is asked at %s", async (path, root) => {
  const { ask, questions } = await startProvider("openai-compat", () => [{ say: "Here" }]);
  const { ai } = await updateSettings(({ ai }) => {
    const entry = ai.providers["openai-compat"];
    if (entry) entry.baseUrl = entry.baseUrl?.replace(/\/$/, path);
  });
  expect((await ask()).text).toBe("Here");
  const [key] = ai.providers["openai-compat"]?.credentials ?? [];
  const credential = await credentials.resolve("openai-compat", key?.id);
  const { listModels } = providerRegistry.get("openai-compat");
  expect(credential && (await listModels?.(credential))).toHaveLength(2);
  // Chat and the list of models must derive the same root from the address, or one would work
  // where the other fails.
  expect(questions.map(({ path }) => path)).toEqual([`${root}/chat/completions`, `${root}/models`]);
});

test("a reply breaks off with the reason when the local server has ended", async () => {
  const { ask } = await startProvider("llama", () => [{ say: "The" }, "hang up"]);
  // Holds for one call only. The pattern below is anchored at both ends, so the explanation has to
  // replace the message about the broken reply, not join it.
  vi.mocked(explainServerEnd).mockResolvedValueOnce("The model was stopped.");
  await expect(ask()).rejects.toThrow(/^The model was stopped\.$/);
});

// For a line that begins with "error:", readSse builds a payload with an error field, so
// streamReply reports it like a failure that came in a data line.
test("the local server's own way to report a failure is heard", async () => {
  const { ask } = await startProvider("llama", () => [
    { say: "The" },
    { fail: "out of memory", asLine: true },
  ]);
  await expect(ask()).rejects.toThrow("out of memory");
});

test("the local server gets a history that the templates of its models take", async () => {
  const { ask, questions } = await startProvider("llama", () => [{ say: "Here" }]);
  const call = (id: string, args: string) => ({
    id,
    type: "function" as const,
    function: { name: "read_note", arguments: args },
  });
  // Builds one assistant message with a call for each argument text, and an empty result for each
  // call. The index serves as the id that ties the two together.
  const called = (...args: string[]): ChatMessage[] => [
    { role: "assistant", content: "", tool_calls: args.map((text, i) => call(`${i}`, text)) },
    ...args.map((_, i) => ({ role: "tool" as const, content: "", tool_call_id: `${i}` })),
  ];
  await ask({
    messages: [...question, ...question.slice(1), ...called('{"path":', "", '{"a":1}')],
  });
  // Neighbouring messages of the user are joined with a blank line between them. Arguments that
  // don't parse, like the cut '{"path":' or the empty text, become "{}", while valid ones pass
  // unchanged.
  expect(questions[0]?.body.messages).toEqual([
    question[0],
    { role: "user", content: "Who is my shepherd?\n\nWho is my shepherd?" },
    ...called("{}", "{}", '{"a":1}'),
  ]);
});

test("thoughts come back as they were", async () => {
  const { ask, questions } = await startProvider("anthropic", ({ body }) =>
    body.messages.length === 1
      ? [
          ...[{ think: "A psalm." }, { say: "Let me look." }, { call: "read_note", id: "a" }],
          ...[{ think: "And John." }, { call: "read_note", id: "b" }],
        ]
      : [{ say: "The Lord." }],
  );
  const { thinking = [], text, toolCalls } = await ask();
  const called: ChatMessage = {
    role: "assistant",
    content: text,
    tool_calls: toolCalls.map(({ id, name, arguments: args }) => ({
      id,
      type: "function",
      function: { name, arguments: args },
    })),
  };
  const results = ["a", "b"].map((id) => ({ role: "tool", content: "He is.", tool_call_id: id }));
  const history = [...question, called, ...results] as ChatMessage[];
  // The map is keyed by the message object itself, so the history must hold this very object and
  // not a copy.
  const thoughts = new Map([[called, thinking]]);
  expect((await ask({ messages: history, thinking: thoughts })).text).toBe("The Lord.");
  const signature = expect.stringMatching(/.{40}/);
  const use = { type: "tool_use", name: "read_note", input: {} };
  // Text and calls lie in separate fields of the result, yet the blocks must go back in the order
  // they came, each thought before its call and with its signature.
  expect(questions[1]?.body.messages[1].content).toEqual([
    { type: "thinking", thinking: "A psalm.", signature },
    { type: "text", text: "Let me look." },
    { ...use, id: "a" },
    { type: "thinking", thinking: "And John.", signature },
    { ...use, id: "b" },
  ]);
});

// Only a tag at the very start opens thoughts: a later "<think>" is ordinary text. An unfinished
// "<thin" has to be given out once the reply ends, and thoughts that are never closed stay hidden.
test.each<[string, Step[], string]>([
  ["<think>", [{ think: "A psalm." }, { say: "The Lord <think>." }], "The Lord <think>."],
  ["no thoughts", [{ say: "<thin" }], "<thin"],
  ["thoughts alone", [{ think: "A psalm." }], ""],
  ["thoughts without an end", [{ say: "<think>A psalm, by David" }, { cutShort: true }], ""],
])("a reply that begins with %s has no thoughts in it", async (_what, steps, text) => {
  const { ask, events } = await startProvider("openai-compat", () => steps);
  await updateSettings(({ ai }) => void Object.assign(ai, { defaultModel: "minimax-m2" }));
  expect((await ask()).text).toBe(text);
  // The pieces are checked as well as the result, since thoughts shown for a moment would already
  // be too much.
  const said = events.map((event) => (event.kind === "text-delta" ? event.text : ""));
  expect(said.join("")).toBe(text);
});

test.each([
  ["I can't help with that.", "I can't help with that."],
  [null, "Claude refuses to answer this."],
])("a refusal with the reason %j says %j", async (explanation, message) => {
  const { ask } = await startProvider("anthropic", () => [{ decline: explanation }]);
  await expect(ask()).rejects.toThrow(message);
});

test("a reply is cut where the model can read no more", async () => {
  const { ask } = await startProvider("anthropic", () => [{ say: "The" }, { cutShort: "full" }]);
  expect(await ask()).toMatchObject({ text: "The", finishReason: "length" });
});

// A remote refusal is final even with status 503 or a retry-after header, unless its text says
// that the model is loading. The local server is asked again on 503 but not on 400. A redirect is
// reported as a refusal instead of being followed.
test.each<[string, Refusal, number, string]>([
  ["anthropic", { status: 529, message: "Overloaded" }, 1, "anthropic returned 529: Overloaded"],
  ["anthropic", { status: 503, message: "still loading" }, 3, "still loading"],
  ["anthropic", { status: 404, message: "model: shepherd" }, 1, `recognize model "shepherd". Open`],
  ["anthropic", { status: 404, message: "Not found" }, 1, "anthropic returned 404: Not found"],
  ["openai-compat", { status: 503, message: "Busy" }, 1, "Provider returned 503: Busy"],
  ["openai-compat", { status: 429, headers: { "retry-after": "1" } }, 1, "rate-limiting"],
  ["openai-compat", { status: 402, message: `No credit on ${KEY}` }, 1, "No credit on …"],
  ["openai-compat", { status: 502, page: "<html>Bad Gateway" }, 1, "Provider returned 502"],
  ["anthropic", { status: 502, page: "\n<html>Bad Gateway" }, 1, "anthropic returned 502"],
  ["openai-compat", { status: 307, headers: { location: "/elsewhere" } }, 1, "returned 307"],
  ["anthropic", { status: 307, headers: { location: "/elsewhere" } }, 1, "returned 307"],
  ["llama", { status: 503, message: "Busy" }, 3, "Provider returned 503: Busy"],
  ["llama", { status: 400, message: "Too long" }, 1, "Provider returned 400: Too long"],
])("%s refuses with %j and is asked %i times", async (id, refusal, times, message) => {
  const { ask, questions } = await startProvider(id, () => refusal);
  const failure = await ask().catch((error) => error);
  expect(failure.message).toContain(message);
  // Web pages that stand in for an error message must not be shown to the person as markup.
  expect(failure.message).not.toContain("<");
  expect(questions).toHaveLength(times);
});

test("a local server that is ready at the third try answers", async () => {
  let tries = 0;
  const { ask } = await startProvider("llama", () =>
    ++tries < 3 ? { status: 503, message: "Loading model" } : [{ say: "Here" }],
  );
  expect((await ask()).text).toBe("Here");
});

test.each(ALL)("%s: Stop ends the connection at once, whatever it waits for", async (id) => {
  const { ask, questions, abort, events } = await startProvider(id, () => [
    { say: "The" },
    "fall silent",
  ]);
  const reply = ask().catch((failure) => failure);
  // Once the first event is there, the reply has begun, so the abort hits the reading of the
  // stream and not the question.
  await expect.poll(() => events.length).toBe(1);
  const begunAt = Date.now();
  abort.abort();
  expect(await reply).toMatchObject({ name: "AbortError", message: "aborted" });
  // Resolves when the server's side sees the end too; a turn that fails but leaves its connection
  // open would hang here.
  await questions[0]?.ended;
  expect(Date.now() - begunAt).toBeLessThan(1000); // on a busy machine; the benchmark has the limit
});

test("Stop doesn't wait for the local server to start", async () => {
  const { ask, abort } = await startProvider("llama", () => []);
  // A promise that never settles stands for a start without end. It must be set after
  // startProvider, which sets its own result.
  vi.mocked(ensureLlamaServerRunning).mockReturnValue(new Promise(() => {}));
  const reply = ask();
  // Gives the turn time to reach its wait for the server before the abort.
  await sleep(1);
  abort.abort();
  await expect(reply).rejects.toMatchObject({ name: "AbortError", message: "aborted" });
});

test("OpenAI is asked at its own address, whatever is stored; a web page is no reply", async () => {
  const { ask } = await startProvider("openai", () => []);
  const send = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response("<!doctype html>"));
  onTestFinished(() => void send.mockRestore());
  await expect(ask()).rejects.toThrow("api.openai.com sent no reply.");
  // Comparing the whole list of calls also proves that there was just one, and that the local
  // address stored by startProvider was not used.
  expect(send.mock.calls).toEqual([
    [
      "https://api.openai.com/v1/chat/completions",
      expect.objectContaining({ redirect: "manual", method: "POST" }),
    ],
  ]);
});

test("says who can't be reached, and asks three times", async () => {
  const { ask } = await startProvider("anthropic", () => []);
  await updateSettings(({ ai }) => {
    // Names under .invalid are reserved and never resolve. The lookup ends with ENOTFOUND, or with
    // EAI_AGAIN where no name server answers.
    Object.assign(ai.providers.anthropic ?? {}, { baseUrl: "http://nowhere.invalid" });
  });
  // Without an implementation of its own, the spy passes each call on to the real fetch and only
  // counts.
  const send = vi.spyOn(globalThis, "fetch");
  onTestFinished(() => void send.mockRestore());
  await expect(ask()).rejects.toThrow(/^nowhere\.invalid can't be reached .*(ENOTFOUND|EAI_AGAIN)/);
  expect(send).toHaveBeenCalledTimes(3);
});

test("says what is missing before it asks anybody", async () => {
  const failures: Record<string, string[]> = {};
  for (const id of [...BOTH, "openai"]) {
    const { ask } = await startProvider(id, () => []);
    const { ai } = await updateSettings(({ ai }) => {
      // A model name of blanks has to count as none.
      ai.defaultModel = " ";
      delete ai.providers[id]?.baseUrl;
    });
    const noModel = await ask().catch(({ message }) => message);
    await credentials.remove(id, ai.providers[id]?.credentials[0]?.id ?? "");
    // Now both the model and the key are missing, and the message expected is the one about the
    // key, so the key is checked before the model.
    failures[id] = [noModel, await ask().catch(({ message }) => message)];
  }
  expect(failures).toEqual({
    anthropic: [
      expect.stringContaining("No model selected."),
      "No API key configured. Open Settings → AI to add an Anthropic key.",
    ],
    "openai-compat": [
      expect.stringContaining("No default model selected for OpenAI-compatible."),
      "No API key configured for OpenAI-compatible. Add one in Settings → AI.",
    ],
    openai: [
      expect.stringContaining("No default OpenAI model selected."),
      "No OpenAI key configured. Add one in Settings → AI → OpenAI.",
    ],
  });
});
