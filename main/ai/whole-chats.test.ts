/*
 * Runs whole chats through `startChat` against a local server that plays scripted replies, for
 * each pair of provider and model in the table. A script is a list of replies, and the server
 * takes the next one from `replies` at each request. The tool calls in a reply lead to a further
 * request, until the last reply holds only thought and text. What the window would be told is read
 * back from the calls of the spied `broadcast`.
 */
import { beforeAll, expect, test, vi } from "vitest";
import type { AiChatEvent } from "../../shared/ai/chat";
import { type Step, startAiProvider } from "../../test/harness/ai-provider";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import { broadcast } from "../frame/windows";
import { ensureLlamaServerRunning } from "../llama/server";
import { updateSettings } from "../settings/store";
import * as credentials from "./credentials";
import { registerProviders } from "./providers/all";
import { startChat } from "./run-control";
import { toolRegistry } from "./tools/registry";

// Keys added by the test stay in memory and never reach the system's keychain.
vi.mock("@napi-rs/keyring", () => import("../../test/harness/memory-keychain"));
vi.mock("../llama/server", () => ({
  ensureLlamaServerRunning: vi.fn(),
  explainServerEnd: async () => null,
}));
// With `spy` the real functions still run, and their calls are recorded.
vi.mock("../frame/windows", { spy: true });

beforeAll(async () => {
  registerProviders();
  toolRegistry.register({
    name: "get_verse",
    kind: "bible",
    parallelGroup: "read",
    parse: (args) => args,
    execute: async () => ({ ok: true, result: "The LORD is my shepherd", summary: "Looked up" }),
  });
});

// The stand-in refuses what the real providers refuse: calls without answers, changed thoughts.
test.each([
  ["anthropic", "claude-sonnet-4-6"],
  ["openai-compat", "gpt-4o"],
  ["openai-compat", "gpt-5.6"],
  ["openai-compat", "deepseek-reasoner"],
  ["openai-compat", "kimi-k2-thinking"],
  ["openai-compat", "google/gemini-3-pro"],
  ["openai-compat", "gemini-3-pro-preview"],
  ["openai-compat", "anthropic/claude-opus-4-7"],
  ["openai-compat", "qwen3:8b"],
  ["openai-compat", "qwen/qwen-2.5-72b-instruct"],
  ["openai-compat", "magistral-medium-latest"],
  ["openai-compat", "minimax-m2"],
  ["openai-compat", "llama-3.3-70b-versatile"],
  ["llama", "tiny"],
])(
  "%s with %s: calls tools, for too long or too many, and has the last word",
  async (provider, model) => {
    const folder = await makeTemporaryFolder();
    setAppFolders({ userData: folder, documents: folder, resources: folder });
    // `count` is the number of calls in one reply: `lookUp(3, "a")` thinks, calls a0, thinks
    // again, then calls a1 and a2. The letter keeps the ids of different replies apart.
    const lookUp = (count: number, name: string): Step[] => [
      { think: "Which verse?" },
      { call: "get_verse", id: `${name}0` },
      { think: "And which else?" },
      ...Array.from({ length: count - 1 }, (_, i) => ({
        call: "get_verse",
        id: `${name}${i + 1}`,
      })),
    ];
    const last: Step[] = [{ think: "A psalm." }, { say: "Psalm 23" }];
    let replies: Step[][] = [];
    const { address } = await startAiProvider({
      key: provider === "llama" ? null : "key",
      answer: () => replies.shift() ?? [],
    });
    if (provider !== "llama") await credentials.add(provider, "Home", "key");
    await updateSettings(({ ai }) => {
      ai.defaultModel = model;
      Object.assign(ai.providers[provider] ?? {}, { baseUrl: address });
    });
    vi.mocked(ensureLlamaServerRunning).mockResolvedValue({ baseUrl: address, modelId: "tiny" });

    // These ask for 3 + 2 + 9 = 14 calls, of which only 10 may bring a result. The four replies
    // below ask for 4 × 2 = 8, and all of them do.
    const tooMany = [lookUp(3, "a"), lookUp(2, "b"), lookUp(9, "c"), last];
    const tooLong = [..."abcd"].map((name) => lookUp(2, name));
    for (const [script, callCount] of [
      [tooMany, 10],
      [[...tooLong, last], 8],
    ] as const) {
      // A copy, since the server empties `replies` as it answers.
      replies = [...script];
      // Otherwise the second script would also count the events of the first.
      vi.mocked(broadcast).mockClear();
      await startChat({
        conversationId: "c",
        provider,
        messages: [
          { role: "system", content: "You help." },
          { role: "user", content: "Who is my shepherd?" },
        ],
        enableTools: true,
      });
      const events = vi.mocked(broadcast).mock.calls.map(([, event]) => event as AiChatEvent);
      // Nothing is left over, so the model was asked again after its last calls and could finish.
      expect(replies).toEqual([]);
      expect(events.filter(({ kind }) => kind === "tool-call-result")).toHaveLength(callCount);
      expect(
        events.flatMap((event) => (event.kind === "text-delta" ? [event.text] : [])).join(""),
      ).toBe("Psalm 23");
      expect(events.at(-1)).toMatchObject({ kind: "done", stopReason: "end", contextTokens: 120 });
    }
  },
);
