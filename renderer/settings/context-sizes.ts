/** How much memory a token of the context takes, in bytes, by model id. */
const KV_BYTES_PER_TOKEN: Record<string, number> = {
  "gemma-2-2b": 56_000,
  "llama-3.2-3b": 112_000,
  "phi-3.5-mini": 384_000,
  "qwen-2.5-7b": 56_000,
};
const USUAL_KV_BYTES_PER_TOKEN = 100_000;

const CONTEXT_OPTIONS_TOKENS = [8192, 16_384, 32_768, 65_536, 131_072];

/** A model as far as its context window goes. Sizes are in tokens. */
export interface ContextModel {
  id: string;
  defaultContext: number;
  nativeContextMax: number;
}

/** The sizes that a model can have, `current` among them unless it is too large. */
export function listContextSizes(model: ContextModel, current: number): number[] {
  const { defaultContext, nativeContextMax } = model;
  const sizes = new Set([...CONTEXT_OPTIONS_TOKENS, defaultContext, nativeContextMax, current]);
  return Array.from(sizes)
    .filter((size) => size <= nativeContextMax)
    .sort((a, b) => a - b);
}

/** "32K · ~3.4 GB RAM · default" */
export function describeContextSize(size: number, { id, defaultContext }: ContextModel): string {
  const words = `${formatTokensShort(size)} · ~${estimateKvGb(size, id)} RAM`;
  return size === defaultContext ? `${words} · default` : words;
}

export function formatTokensShort(tokens: number): string {
  return tokens >= 1024 ? `${Math.round(tokens / 1024)}K` : String(tokens);
}

/** The memory that a context of so many tokens takes beside the model. */
export function estimateKvGb(tokens: number, modelId: string): string {
  const bytesPerToken = KV_BYTES_PER_TOKEN[modelId] ?? USUAL_KV_BYTES_PER_TOKEN;
  const size = (tokens * bytesPerToken) / 1024 ** 3;
  return `${size >= 10 ? Math.round(size) : size.toFixed(1)} GB`;
}
