import { readModelName } from "../../shared/ai/reply-limits";

const K = 1000;

/** The first that fits a model's id tells how many tokens it can read. */
const CONTEXT_WINDOWS: [pattern: RegExp, tokens: number][] = [
  [/^claude-(opus|sonnet)-4/, 1000 * K],
  [/^claude-/, 200 * K],
  [/^o1$|^o1-(?:preview|pro)/, 200 * K],
  [/^o1-mini/, 128 * K],
  [/^o3-mini|^o3$/, 200 * K],
  [/^gpt-5/, 200 * K],
  [/^gpt-4o/, 128 * K],
  [/^gpt-4-turbo/, 128 * K],
  [/^gpt-4(?:$|-)/, 8192],
  [/^gpt-3\.5/, 16_384],
  [/^chatgpt-4o/, 128 * K],
  [/gemini-2\.5-pro/, 2000 * K],
  [/gemini-2\.5-flash/, 1000 * K],
  [/gemini-(?:1\.5|2\.0)/, 1000 * K],
  [/llama-?3\.[1-3]/, 128 * K],
  [/llama-?3/, 8192],
  [/mistral-large/, 128 * K],
  [/mistral-/, 32 * K],
  [/mixtral-8x22b/, 64 * K],
  [/mixtral-/, 32 * K],
  [/qwen-?2\.5/, 32 * K],
  [/qwen-/, 32 * K],
  [/deepseek-/, 64 * K],
  [/(?:kimi-k2|moonshot-v1-128k)/, 128 * K],
  [/moonshot/, 32 * K],
];
/** What is newer than the table. */
const USUAL_WINDOW = 128 * K;

/** How many tokens a remote model can read. */
export function inferRemoteContextWindow(modelId: string): number {
  const name = readModelName(modelId);
  return CONTEXT_WINDOWS.find(([pattern]) => pattern.test(name))?.[1] ?? USUAL_WINDOW;
}
