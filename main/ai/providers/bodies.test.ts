/*
 * Compares the request bodies that the two protocols make from a turn, without any network. Both
 * builders get the turn and the model's name and return a plain object, so the expected bodies are
 * written out beside the histories. The tool catalogue is replaced by four small tools, so that
 * the results don't depend on the real ones.
 */
import { expect, test, vi } from "vitest";
import type { ChatMessage, HistoryToolCall } from "../../../shared/ai/chat";
import type { TurnInput } from "../turn";
import { messagesRequest } from "./anthropic";
import { completionRequest } from "./chat-completions";

// Vitest moves this call above the imports, so the names are declared inside the function and not
// beside it.
vi.mock(import("../tools/catalogue"), () => {
  const names = ["read_note", "search_notes", "delete_note"] as const;
  // The long description has 100 lines of 12 characters, 1200 in all, which is more than the 1024
  // that the last test allows.
  const tools = [...names, "apply_slash_command" as const].map((name) => ({
    name,
    description: name.startsWith("apply") ? "- a command\n".repeat(100) : `Does ${name}.`,
    parameters: { type: "object" },
    requiresApproval: true,
  }));
  return {
    // Without an allow list the three note tools are offered, and the fourth only when it is
    // named. Filtering keeps the catalogue's order, whatever the order of the list.
    offeredTools: (allowList?: readonly string[]) =>
      tools.filter(({ name }) => (allowList ?? (names as readonly string[])).includes(name)),
  };
});

const call = (id: string, name: string, args: string): HistoryToolCall => ({
  id,
  type: "function",
  function: { name, arguments: args },
});
const turn = (messages: ChatMessage[], more: Partial<TurnInput> = {}): TurnInput => ({
  conversationId: "c",
  messages,
  enableTools: false,
  temperature: 0.7,
  maxTokens: 1024,
  ...more,
});

const user: ChatMessage = { role: "user", content: "Hello" };
/**
 * The arguments of the second call break off in the middle, as when a reply runs into its limit.
 */
const called: ChatMessage = {
  role: "assistant",
  content: "",
  tool_calls: [call("a", "read_note", '{"path":"A.md"}'), call("b", "search_notes", '{"query')],
};
const results: ChatMessage[] = [
  { role: "tool", content: "In the beginning", tool_call_id: "a" },
  { role: "tool", content: "Bad tool arguments", tool_call_id: "b" },
];

const marked = { cache_control: { type: "ephemeral" } };
const calledBlocks = [
  { type: "tool_use", id: "a", name: "read_note", input: { path: "A.md" } },
  { type: "tool_use", id: "b", name: "search_notes", input: {} },
];

// Each row has a history and what the body holds besides the fixed fields. Where the history has
// calls, three tools are expected although tools are off: they come with `none` as the choice, and
// no allow list narrows them. The blank text of that reply is gone, so only its calls are left.
test.each<[string, ChatMessage[], object]>([
  [
    "an empty system message is left out",
    [{ role: "system", content: "" }, user],
    { messages: [{ role: "user", content: "Hello" }] },
  ],
  [
    "all system messages go first, and only the last is marked for the cache",
    [{ role: "system", content: "One" }, user, { role: "system", content: "Two" }],
    {
      messages: [{ role: "user", content: "Hello" }],
      system: [
        { type: "text", text: "One" },
        { type: "text", text: "Two", ...marked },
      ],
    },
  ],
  [
    "results in a row become one message, and cut arguments none",
    [user, { ...called, content: "\n\n" }, ...results, user],
    {
      messages: [
        { role: "user", content: "Hello" },
        { role: "assistant", content: calledBlocks },
        {
          role: "user",
          content: [
            { type: "tool_result", tool_use_id: "a", content: "In the beginning" },
            { type: "tool_result", tool_use_id: "b", content: "Bad tool arguments" },
          ],
        },
        { role: "user", content: "Hello" },
      ],
      tools: [expect.anything(), expect.anything(), expect.anything()],
      tool_choice: { type: "none" },
    },
  ],
  [
    "an empty reply is left out",
    [user, { role: "assistant", content: "\n" }, { role: "assistant", content: "Peace" }],
    {
      messages: [
        { role: "user", content: "Hello" },
        { role: "assistant", content: "Peace" },
      ],
    },
  ],
])("Messages API: %s", (_what, messages, expected) => {
  const fixed = { model: "m", max_tokens: 1024, stream: true };
  expect(messagesRequest(turn(messages), "m")).toEqual({ ...fixed, ...expected });
});

/**
 * The names stand in the opposite order to the catalogue's, so a body that followed this list
 * would fail.
 */
const allowed = { enableTools: true, toolAllowList: ["search_notes", "read_note"] };

test("both protocols offer what is allowed, in the catalogue's order", () => {
  const names = ["read_note", "search_notes"];
  expect(messagesRequest(turn([user], allowed), "m").tools).toEqual(
    names.map((name) => ({
      name,
      description: `Does ${name}.`,
      input_schema: { type: "object" },
    })),
  );
  expect(completionRequest(turn([user], allowed), "m")).toMatchObject({
    tools: names.map((name) => ({
      type: "function",
      function: { name, description: `Does ${name}.`, parameters: { type: "object" } },
    })),
    tool_choice: "auto",
  });
});

test("chat completions: the history goes out as it is, without what the protocol doesn't know", () => {
  // The casts let in a field the protocol doesn't know and an empty list of calls, both of which
  // must be gone from the body.
  const noted = { ...user, at: 1 } as ChatMessage;
  const nothing = { role: "assistant", content: "Peace", tool_calls: [] } as ChatMessage;
  // Tools are off, but the history holds calls, so the one allowed tool is still described and may
  // not be called.
  const input = turn([noted, called, ...results, nothing], { toolAllowList: ["read_note"] });
  expect(completionRequest(input, "gpt-4o-mini")).toEqual({
    model: "gpt-4o-mini",
    messages: [user, called, ...results, { role: "assistant", content: "Peace" }],
    stream: true,
    stream_options: { include_usage: true },
    temperature: 0.7,
    max_tokens: 1024,
    tools: [expect.objectContaining({ type: "function" })],
    tool_choice: "none",
  });
  // With the third argument set, tools stay away even though the history holds calls.
  expect(completionRequest(input, "local", true)).not.toHaveProperty("tools");
});

// The new generation is told by name alone, with or without a maker's prefix and in capitals too.
// `GPT-10` needs the whole number to be read and not just its first digit, and `omni` shows that
// an "o" without a digit isn't enough.
test.each([
  ["o1", true],
  ["o3-mini", true],
  ["openai/gpt-5-mini", true],
  ["GPT-10", true],
  ["gpt-4o", false],
  ["gpt-4.1", false],
  ["omni", false],
  ["local", false],
  ["", false],
])("%j is of the new generation: %s", (model, isNew) => {
  const { temperature, max_tokens, max_completion_tokens } = completionRequest(turn([user]), model);
  const sent = { temperature, max_tokens, max_completion_tokens };
  // `toEqual` takes an undefined field for a missing one, so each row also shows which fields are
  // not sent.
  expect(sent).toEqual(
    isNew ? { max_completion_tokens: 1024 } : { temperature: 0.7, max_tokens: 1024 },
  );
});

test("what OpenAI would find too long in a description stands with the parameters", () => {
  const input = turn([user], { enableTools: true, toolAllowList: ["apply_slash_command"] });
  const { tools } = completionRequest(input, "gpt-4o") as {
    tools: { function: { description: string; parameters: { description: string } } }[];
  };
  const { description = "", parameters } = tools[0]?.function ?? {};
  expect(description.length).toBeLessThanOrEqual(1024);
  // Joining the two with one line break must give back the whole text, so the cut falls at the end
  // of a line and loses nothing.
  expect(`${description}\n${parameters?.description}`).toBe("- a command\n".repeat(100));
});
