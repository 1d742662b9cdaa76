import { runOpenAiCompatTurn } from "../../main/ai/providers/chat-completions";
import { createIpcHandler } from "../../main/frame/ipc";
import { broadcast } from "../../main/frame/windows";
import type { AiChatEvent } from "../../shared/ai/chat";
import type { Api } from "../../shared/bridge-contract";
import { startAiProvider } from "../../test/harness/ai-provider";
import { ninetyFifth } from "./busy-time";
import { openPage } from "./page";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "a piece of an answer on its way to the window, 95 of 100",
    limit: 10,
    unit: "ms",
    measure: measurePieces,
  },
  {
    what: "Stop until the provider's connection ends, slowest of 20",
    limit: 100,
    unit: "ms",
    measure: measureStop,
  },
];

/** Each piece is the time at which it left the provider: 200 of them a second. */
async function measurePieces(): Promise<number> {
  const piece = {
    get say() {
      return String(Date.now() % 100_000).padStart(5, "0");
    },
  };
  const { address } = await startAiProvider({
    pauseMs: 5,
    answer: () => new Array(1000).fill(piece),
  });
  createIpcHandler("ai:chat", async () => {
    await runTurn(address, new AbortController().signal, (event) => broadcast("ai:event", event));
  });
  const runInPage = await openPage();
  return ninetyFifth(await runInPage(measureInPage));
}

async function measureStop(): Promise<number> {
  const { address, questions } = await startAiProvider({
    answer: () => [{ say: "Peace" }, "fall silent"],
  });
  const durations: number[] = [];
  for (let i = 0; i < 20; i++) {
    const abort = new AbortController();
    let begun = 0;
    const reply = runTurn(address, abort.signal, () => {
      begun = performance.now();
      abort.abort();
    });
    await reply.catch(() => {});
    await questions.at(-1)?.ended;
    durations.push(performance.now() - begun);
  }
  return Math.max(...durations);
}

function runTurn(baseUrl: string, signal: AbortSignal, emit: (event: AiChatEvent) => void) {
  const input = {
    conversationId: "c",
    messages: [],
    enableTools: false,
    temperature: 0.7,
    maxTokens: 1024,
  };
  const options = { baseUrl, model: "shepherd", apiKey: "test-key" };
  return runOpenAiCompatTurn(input, { signal, emit }, options);
}

/** The page's own. */
declare const api: Api;

async function measureInPage(): Promise<number[]> {
  const durations: number[] = [];
  api.ai.onEvent((event) => {
    if (event.kind !== "text-delta") return;
    durations.push((Date.now() - Number(event.text) + 100_000) % 100_000);
  });
  await api.ai.chat({ conversationId: "c", provider: "openai-compat", messages: [] });
  return durations;
}
