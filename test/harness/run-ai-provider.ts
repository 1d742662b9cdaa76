// An AI provider to try the assistant with: node scripts/run.mjs test/harness/run-ai-provider.ts
import { parseArgs } from "node:util";
import { type Step, startAiProvider } from "./ai-provider";

const { values } = parseArgs({
  options: { port: { type: "string" }, key: { type: "string" } },
  strict: false, // it may stand in for a model server, which is told more
});
const key = typeof values.key === "string" ? values.key : null;

const { address } = await startAiProvider({
  port: Number(values.port ?? 0),
  key,
  pauseMs: 40,
  answer: ({ body }) => answer(body.messages.at(-1)?.content),
});
console.log(`${address} answers, ${key ? "with this key alone" : "whatever the key"}.`);
console.log('Ask it to "call read_note {"path":"A note.md"}", and it will.');

function answer(question: unknown): Step[] {
  const [, tool, args] = /^call (\w+) *(.*)$/s.exec(String(question)) ?? [];
  if (tool) return [{ say: "Let me see." }, { call: tool, args }];
  return [{ say: "The LORD is my shepherd; I shall not want." }];
}
