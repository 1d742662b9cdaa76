/** What the window says about a service that answers chats from elsewhere. */
interface RemoteProvider {
  /** Above its models in the chat. */
  name: string;
  /** On its card in the settings. */
  title: string;
  /** What the chat calls it while it lacks a key or a model. */
  kind: string;
  /** How its keys usually begin. */
  keyBeginning: string;
  /** Offered beside those that it reports itself. */
  models: readonly RemoteModel[];
  usualModel: string;
  /** Told in the settings about its default model. */
  advice: string;
}

interface RemoteModel {
  id: string;
  label: string;
  /** Stands behind the label in the settings. */
  remark?: string;
}

const COMPATIBLE = {
  kind: "OpenAI-compatible",
  usualModel: "gpt-4o-mini",
};

/** By their ids, in the order in which they are offered. */
const REMOTE_PROVIDERS = {
  anthropic: {
    name: "Anthropic",
    title: "Anthropic",
    kind: "Anthropic",
    keyBeginning: "sk-ant-…",
    models: [
      { id: "claude-opus-4-7", label: "Claude Opus 4.7", remark: "most capable" },
      { id: "claude-opus-4-6", label: "Claude Opus 4.6" },
      { id: "claude-sonnet-4-6", label: "Claude Sonnet 4.6", remark: "balanced" },
      { id: "claude-haiku-4-5", label: "Claude Haiku 4.5", remark: "fast + cheap" },
    ],
    usualModel: "claude-sonnet-4-6",
    advice:
      "Which Claude model to chat against by default. Opus is most capable; Haiku is fastest and cheapest.",
  },
  openai: {
    ...COMPATIBLE,
    name: "OpenAI",
    title: "OpenAI",
    keyBeginning: "sk-… or sk-proj-…",
    models: [
      { id: "gpt-4o-mini", label: "GPT-4o mini", remark: "cheap + fast" },
      { id: "gpt-4o", label: "GPT-4o" },
      { id: "o1-mini", label: "o1-mini", remark: "reasoning, fast" },
      { id: "o1", label: "o1", remark: "reasoning, slower" },
    ],
    advice:
      "Which OpenAI model to chat against by default. Pick from the list below or type your own.",
  },
  "openai-compat": {
    ...COMPATIBLE,
    name: "OpenAI-compatible",
    title: "OpenAI-compatible (advanced)",
    keyBeginning: "sk-…",
    models: [], // they depend on the endpoint
    advice: "The model id sent in chat requests. Pick from the list below or type your own.",
  },
} satisfies Record<string, RemoteProvider>;

export type RemoteProviderId = keyof typeof REMOTE_PROVIDERS;

export const REMOTE_PROVIDER_IDS = Object.keys(REMOTE_PROVIDERS) as RemoteProviderId[];

/** What is known of a provider that the settings name; of a strange one, that it is some endpoint. */
export function describeProvider(id: string): RemoteProvider {
  const providers: Record<string, RemoteProvider> = REMOTE_PROVIDERS;
  return providers[id] ?? REMOTE_PROVIDERS["openai-compat"];
}
