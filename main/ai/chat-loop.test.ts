/*
 * Drives whole chat runs through `startChat`, with a scripted provider in place of a model and
 * stub tools in place of real ones. A test fills `script`, starts a run with `ask`, and then
 * checks what the provider was sent (`asked`), which tools ran (`ran`) and what was broadcast
 * (`events`). Provider and tools are registered once, while the variables they write to start
 * afresh before each test. A run that reaches a deletion stands still until it gets a decision, so
 * such tests keep the promise of `ask`, wait for the card, click through `resolveApproval`, and
 * await the run last.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { AiChatEvent, ChatMessage, ChatRequest } from "../../shared/ai/chat";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { resolveApproval } from "./approvals";
import { cancelChat, cleanupAfterRendererGone, startChat } from "./run-control";
import { type ParallelGroup, toolRegistry } from "./tools/registry";
import { providerRegistry, type ToolCall, type TurnInput, type TurnResult } from "./turn";

// With `spy` the real `broadcast` still runs and its calls are recorded, which is where `events`
// reads them.
vi.mock("../frame/windows", { spy: true });

const TOOLS: [name: string, group: ParallelGroup][] = [
  ["get_verse", "read"],
  ["find_orphan_notes", "read"],
  ["apply_slash_command", "sequential"],
  ["delete_note", "sequential"],
];

/** What the model does in its turns, one after another. */
let script: (Partial<TurnResult> | (() => Promise<Partial<TurnResult>>))[];
/** What it was asked. */
let asked: TurnInput[];
/** The tools that have run, by name and arguments. */
let ran: string[];
/**
 * Called in the middle of a tool's run, after the tool is noted in `ran` and before it sleeps, so
 * a test can step in while a call is under way.
 */
let whileToolRuns: () => void;

beforeAll(async () => {
  // A run reads the settings from disk before its first turn, so the app's folders have to be set
  // first.
  const folder = await makeTemporaryFolder("file");
  setAppFolders({ userData: folder, documents: folder, resources: folder });
  for (const [name, parallelGroup] of TOOLS) {
    toolRegistry.register({
      name,
      kind: "bible",
      parallelGroup,
      parse: (args) => args,
      async execute(args) {
        // Noted before the tool waits for anything, so `ran` has the tools in the order they
        // began, not the order they ended.
        ran.push(`${name} ${JSON.stringify(args)}`);
        whileToolRuns();
        // `ms` in a call's arguments makes it finish later than its neighbours.
        await sleep((args as { ms?: number }).ms ?? 0);
        return { ok: true, result: `Result of ${name}`, summary: `Did ${name}` };
      },
    });
  }
  providerRegistry.register({
    id: "scripted",
    authType: "none",
    async runTurn(input, { signal }) {
      // The run goes on pushing to the same `messages` array, so without the copy an earlier turn
      // would seem to have been asked with later messages. The message objects and the `thinking`
      // map are still shared with the run.
      asked.push({ ...input, messages: [...input.messages] });
      // A script that has run out gives an empty answer without tool calls, which ends the run.
      // Tests therefore leave out a closing turn they don't check.
      const step = script.shift() ?? {};
      const answer = typeof step === "function" ? await step() : step;
      // Stands in for a request that breaks off: a turn that is stopped while its step is pending
      // fails, and doesn't answer.
      if (signal.aborted) throw new Error("the connection was closed");
      return { text: "", toolCalls: [], finishReason: "stop", ...answer };
    },
  });
});

beforeEach(() => {
  script = [];
  asked = [];
  ran = [];
  whileToolRuns = () => {};
  vi.stubEnv("QUILLMARSH_DEV", "");
  vi.mocked(broadcast).mockClear();
});

afterEach(() => {
  vi.unstubAllEnvs();
});

const QUESTION: ChatMessage = { role: "user", content: "What is grace?" };

const ask = (more: Partial<ChatRequest> = {}) =>
  startChat({ conversationId: "one", provider: "scripted", messages: [QUESTION], ...more });

/**
 * With the empty id the run makes one up from turn and position, such as `call_0_1` for the second
 * call of the first turn.
 */
const call = (name: string, args: object = {}, id = ""): ToolCall => ({
  id,
  name,
  arguments: JSON.stringify(args),
});

const events = () =>
  vi
    .mocked(broadcast)
    .mock.calls.flatMap(([name, event]) => (name === "ai:event" ? [event as AiChatEvent] : []));

const eventsOf = <Kind extends AiChatEvent["kind"]>(kind: Kind) =>
  events().filter((event): event is Extract<AiChatEvent, { kind: Kind }> => event.kind === kind);

/**
 * Counts the cards shown since the test began, answered ones included. For a second card after a
 * click, wait for 2, not for 1 again.
 */
const waitForCard = (count = 1) =>
  vi.waitFor(
    () => {
      const cards = eventsOf("tool-call-start").filter((event) => event.requiresApproval);
      expect(cards).toHaveLength(count);
    },
    { interval: 5 },
  );

test("answers without tools", async () => {
  script = [{ text: "A gift.", inputTokens: 12, outputTokens: 3 }];
  await ask({ temperature: 0 });
  expect(asked).toEqual([
    {
      conversationId: "one",
      messages: [QUESTION],
      enableTools: false,
      temperature: 0,
      maxTokens: 1024,
      thinking: new Map(),
    },
  ]);
  const conversationId = "one";
  const usage = { inputTokens: 12, outputTokens: 3, contextTokens: 12 };
  expect(events()).toEqual([
    { kind: "preparing", conversationId },
    { kind: "agent-step", conversationId, text: "Preparing the AI turn." },
    { kind: "done", conversationId, stopReason: "end", ...usage },
  ]);
});

test("looks things up, and goes on with what it has found and thought", async () => {
  const thinking = [{ type: "thinking", signature: "s" }];
  script = [
    {
      text: "Let me see.",
      thinking,
      toolCalls: [
        call("get_verse", { ms: 20 }, "a"),
        call("find_orphan_notes"),
        call("apply_slash_command", {}, "b"),
      ],
      inputTokens: 100,
    },
    { text: "A gift.", inputTokens: 150, outputTokens: 5, finishReason: "length" },
  ];
  await ask({ mode: "bible_research", enableTools: true, toolAllowList: ["get_verse"] });

  const [first, second] = asked;
  expect(first).toMatchObject({ enableTools: true, toolAllowList: ["get_verse"] });
  const [, assistant, ...answers] = second?.messages ?? [];
  expect(assistant).toMatchObject({
    role: "assistant",
    content: "Let me see.",
    tool_calls: [{ id: "a" }, { id: "call_0_1", type: "function" }, { id: "b" }],
  });
  expect(second?.thinking).toEqual(new Map([[assistant, thinking]]));
  // The answers stand in the order of the calls, though `get_verse` sleeps 20 ms and ends after
  // `find_orphan_notes`.
  expect(answers).toEqual([
    { role: "tool", tool_call_id: "a", content: "Result of get_verse" },
    { role: "tool", tool_call_id: "call_0_1", content: "Result of find_orphan_notes" },
    { role: "tool", tool_call_id: "b", content: "Result of apply_slash_command" },
  ]);
  // Events come in the order things happen: the two reading calls start together and the quicker
  // reports first. The sequential call is announced after both have ended.
  expect(
    events().map((event) => {
      if (event.kind === "agent-step") return event.text;
      return "callId" in event ? `${event.kind} ${event.callId}` : event.kind;
    }),
  ).toEqual([
    "preparing",
    "Routing this as bible research.",
    "Using get verse.",
    "tool-call-start a",
    "Using find orphan notes.",
    "tool-call-start call_0_1",
    "tool-call-result call_0_1",
    "tool-call-result a",
    "Using apply slash command.",
    "tool-call-start b",
    "tool-call-result b",
    "done",
  ]);
  // Input tokens add up over the turns, 100 + 150 = 250, while `contextTokens` is the latest
  // turn's 150. The first turn reported no output, so 5 is the whole sum.
  const usage = { inputTokens: 250, outputTokens: 5, contextTokens: 150 };
  expect(events().at(-1)).toEqual({
    kind: "done",
    conversationId: "one",
    stopReason: "length",
    ...usage,
  });
});

test("tells a failed call from one that went well by its outcome, not its words", async () => {
  script = [{ toolCalls: [call("fly"), { id: "", name: "get_verse", arguments: "{" }] }];
  await ask({ enableTools: true });
  // The arguments `{` don't parse, so the event carries null. The call is still processed, as the
  // turn didn't end with "length" and so doesn't count as cut.
  expect(eventsOf("tool-call-start").map(({ args }) => args)).toEqual([{}, null]);
  expect(eventsOf("tool-call-result")).toMatchObject([
    { ok: false, summary: "Unknown tool: fly" },
    { ok: false, summary: "Bad tool arguments" },
  ]);
});

test("stops a model that calls too many tools, and has it say where it stands", async () => {
  const calls = Array.from({ length: 12 }, (_, i) => call("get_verse", { verse: i }));
  const thinking = [{ type: "thinking" }];
  script = [
    { toolCalls: [...calls, call("delete_note")], thinking, inputTokens: 5 },
    { text: "I looked at ten verses.", inputTokens: 7 },
  ];
  await ask({ enableTools: true, toolAllowList: ["get_verse"] });

  // Ten of the twelve readings are let in. The eleventh hits the cap, which also keeps the wave
  // with `delete_note` from starting, so no card has to be clicked here.
  expect(ran).toHaveLength(10);
  expect(eventsOf("tool-call-start")).toHaveLength(10);
  const [, last] = asked;
  expect(Array.from(last?.thinking?.values() ?? [])).toEqual([thinking]);
  expect(last).toMatchObject({ enableTools: false, toolAllowList: ["get_verse"] });
  // Skips the question and the assistant's message. The 13 that remain are 10 results and 3
  // fillers, as a call without an answer would make providers refuse the history.
  const answers = last?.messages.slice(2) ?? [];
  expect(answers).toHaveLength(13);
  // From the tenth answer on: the last real result, two plain fillers, and the thirteenth, which
  // has the reason appended because it is the last message.
  expect(answers.slice(9).map(({ content }) => content)).toEqual([
    "Result of get_verse",
    ...Array(2).fill("This call was not run."),
    expect.stringMatching(/^This call was not run\.\n\nYou reached the tool-call limit/),
  ]);
  expect(events().at(-1)).toMatchObject({ kind: "done", stopReason: "end", inputTokens: 12 });
});

test("ends with a call that was cut, and runs the whole ones before it", async () => {
  const cut = { id: "b", name: "apply_slash_command", arguments: '{"id":"slash:hea' };
  script = [{ toolCalls: [call("get_verse"), cut], finishReason: "length" }, { text: "Again" }];
  await ask({ enableTools: true });
  expect(ran).toEqual(["get_verse {}"]);
  // The cut call is dropped and the run ends after the whole one, so the model isn't asked again
  // and "Again" stays unused.
  expect(asked).toHaveLength(1);
  expect(events().at(-1)).toMatchObject({ kind: "done", stopReason: "length" });
});

test("ends well when only the last words fail", async () => {
  // Eleven calls are one over the cap, which leads to the closing turn without tools. Its failure
  // is swallowed, and the stop reason still comes from the first turn.
  const calls = Array.from({ length: 11 }, () => call("get_verse"));
  script = [{ toolCalls: calls }, () => Promise.reject(new Error("overloaded"))];
  await ask({ enableTools: true });
  expect(events().at(-1)).toMatchObject({ kind: "done", stopReason: "end" });
  expect(eventsOf("error")).toEqual([]);
});

test("answers without tools after four turns with them", async () => {
  script = Array.from({ length: 9 }, () => ({ toolCalls: [call("get_verse")] }));
  await ask({ enableTools: true });
  // Turns 0 to 3 offer tools and turn 4 doesn't. The script calls one there all the same, and that
  // call is ignored, hence four results below.
  expect(asked.map(({ enableTools }) => enableTools)).toEqual([true, true, true, true, false]);
  expect(asked[4]?.messages.at(-1)?.content).toMatch(
    /^Result of get_verse\n\nYou can call no more/,
  );
  expect(eventsOf("tool-call-result").map(({ callId }) => callId)).toEqual([
    "call_0_0",
    "call_1_0",
    "call_2_0",
    "call_3_0",
  ]);
  expect(eventsOf("done")).toHaveLength(1);
});

// D is a deletion that the person declines, A one that they allow, r a reading call.
test.each([
  ["DDr", ""],
  ["DrDr", "r"],
  ["DADr", "Ar"],
])("of the calls %s runs %s", async (calls, expected) => {
  const toCall = (letter: string) => call(letter === "r" ? "get_verse" : "delete_note", { letter });
  script = [{ toolCalls: Array.from(calls, toCall) }];
  const answering = ask({ enableTools: true });
  // Readings show no card, so they are left out. Deletions ask one at a time, and the card for the
  // next appears after the click on the one before.
  for (const [i, letter] of Array.from(calls.replaceAll("r", "")).entries()) {
    await waitForCard(i + 1);
    const { callId = "" } = eventsOf("tool-call-start").at(-1) ?? {};
    resolveApproval("one", callId, letter === "A" ? "approve" : "no idea");
  }
  await answering;
  // Two declines in a row stop the run. In `DrDr` the reading between them doesn't reset the
  // count, so the last `r` is not run. In `DADr` the approval sets it back to 0, the next decline
  // makes it 1, and `r` runs.
  expect(ran.map((tool) => /"letter":"(.)"/.exec(tool)?.[1]).join("")).toBe(expected);
  const lastWord = asked.at(-1)?.messages.at(-1);
  if (calls.includes("A")) expect(lastWord?.role).toBe("tool");
  else expect(lastWord?.content).toMatch(/\n\nThe user has declined your last actions/);
});

test("shows what it is about to delete, and takes no for an answer", async () => {
  script = [{ toolCalls: [call("delete_note", { path: "a.md" }, "x")] }];
  const answering = ask({ enableTools: true });
  await waitForCard();
  expect(eventsOf("tool-call-start")).toEqual([
    {
      kind: "tool-call-start",
      conversationId: "one",
      callId: "x",
      name: "delete_note",
      args: { path: "a.md" },
      requiresApproval: true,
      destructive: true,
      preview: 'delete_note({"path":"a.md"})',
    },
  ]);
  // Neither of the first two clicks matches both chat and call, so the deletion goes on waiting.
  // If one counted, `ran` would not be empty.
  resolveApproval("one", "another call", "approve");
  resolveApproval("another chat", "x", "approve");
  resolveApproval("one", "x", "decline");
  await answering;
  expect(ran).toEqual([]);
  // A single decline is below the limit of two, so no reason to stop is appended to this text.
  expect(asked.at(-1)?.messages.at(-1)?.content).toBe(
    "User declined to delete_note. Stop attempting this action; suggest alternatives or ask what the user wants instead.",
  );
});

test("lets a click count for one chat alone", async () => {
  const deletion = { toolCalls: [call("delete_note")] };
  script = [deletion, deletion];
  // Both calls get the id `call_0_0`, so the chat is all that tells the clicks apart. The two
  // steps are alike, so it doesn't matter which run takes which.
  const answering = Promise.all([
    ask({ enableTools: true }),
    ask({ enableTools: true, conversationId: "two" }),
  ]);
  await waitForCard(2);
  resolveApproval("two", "call_0_0", "approve");
  await vi.waitFor(() => expect(eventsOf("done")).toMatchObject([{ conversationId: "two" }]));
  expect(ran).toHaveLength(1);
  resolveApproval("one", "call_0_0", "decline");
  await answering;
  expect(ran).toHaveLength(1);
});

test("lets a click count for one call alone, though the model gives two the same id", async () => {
  script = [{ toolCalls: [call("delete_note", {}, "x"), call("delete_note", {}, "x")] }];
  const answering = ask({ enableTools: true });
  await waitForCard();
  resolveApproval("one", "x", "approve");
  await waitForCard(2);
  // The first click has already removed the approval for `x`, and the second deletion waits under
  // `x_1`, so this one finds nothing.
  resolveApproval("one", "x", "approve"); // the second of a double click
  resolveApproval("one", "x_1", "decline");
  await answering;
  expect(ran).toHaveLength(1);
});

test.each([
  ["is stopped", () => cancelChat("one")],
  ["is asked anew", () => ask()],
  ["has lost its last window", cleanupAfterRendererGone],
])("deletes nothing any more when the chat %s", async (_name, end) => {
  script = [{ toolCalls: [call("delete_note")] }];
  const answering = ask({ enableTools: true });
  await waitForCard();
  // Not awaited yet: the late click has to come right after the ending, and asking anew returns a
  // promise for a second run.
  const ending = end();
  resolveApproval("one", "call_0_0", "approve"); // the card is still there
  await Promise.all([answering, ending]);
  expect(ran).toEqual([]);
  expect(eventsOf("tool-call-result")).toMatchObject([{ ok: false, summary: "Declined by user" }]);
  // Looks for one event among several, since the chat that is asked anew also sends a "done" for
  // its new run.
  expect(eventsOf("done")).toContainEqual({
    kind: "done",
    conversationId: "one",
    stopReason: "cancelled",
  });
});

test("lets a tool that runs come to its end when it is stopped, and begins no other", async () => {
  script = [{ toolCalls: [call("get_verse"), call("apply_slash_command")] }];
  // Stops the chat from inside the first tool. That call still reports its result, and the check
  // before the next wave ends the run.
  whileToolRuns = () => cancelChat("one");
  await ask({ enableTools: true });
  expect(ran).toHaveLength(1);
  expect(events().slice(-2)).toMatchObject([
    { kind: "tool-call-result", ok: true },
    { kind: "done", stopReason: "cancelled" },
  ]);
});

test.each([
  ["a provider that nobody knows", { provider: "oracle" }, "unknown ai provider: oracle"],
  ["a model that fails", {}, "No credit left."],
])("tells of %s", async (_name, more, message) => {
  script = [() => Promise.reject(new Error("No credit left."))];
  await ask(more);
  // Leaves out "preparing". Both failures come after the step is announced, since the provider is
  // looked up later than that, and an "error" is still followed by a "done".
  expect(events().slice(1)).toEqual([
    { kind: "agent-step", conversationId: "one", text: "Preparing the AI turn." },
    { kind: "error", conversationId: "one", message, retryable: true },
    { kind: "done", conversationId: "one", stopReason: "error" },
  ]);
});

test("keeps a trace when asked to", async () => {
  await ask({ debugTrace: true });
  // The trace is announced after "done", so here "done" is not the last event.
  expect(events().at(-1)).toMatchObject({
    kind: "trace-ready",
    traceId: expect.stringMatching(/^trace-\d+-[0-9a-z]{6}$/),
  });
});
