import type { AiChatEvent, ChatMessage } from "../../shared/ai/chat";
import type { CredentialTestResult, ProviderModelInfo } from "../../shared/ai/keys";

/*
 * How the chat loop and the providers speak with each other: one call is one turn of a model. The
 * loop knows no protocol, a provider knows neither tools' work nor the person's answers.
 */

/** What a provider is asked for one turn. It finds the model itself, in the settings. */
export interface TurnInput {
  conversationId: string;
  messages: readonly ChatMessage[];
  enableTools: boolean;
  /** Names of the tools to offer; left out, all of them. */
  toolAllowList?: readonly string[];
  temperature: number;
  /** Limit of this reply. */
  maxTokens: number;
  /** What came with the replies of this run, by the assistant messages that were made of them. */
  thinking?: ReadonlyMap<ChatMessage, readonly ThoughtfulBlock[]>;
}

export interface TurnContext {
  /** Ends the turn at once, with an `AbortError` that says "aborted". */
  signal: AbortSignal;
  /** Takes "text-delta" and "tool-call-arg-delta"; all other events of a run are the loop's. */
  emit: (event: AiChatEvent) => void;
}

/** A call as the model wrote it. */
export interface ToolCall {
  /** Empty when the provider sent none. */
  id: string;
  name: string;
  /** Meant to be a JSON object; it may be empty or cut. */
  arguments: string;
  /** Google's signature, which has to go back with the call. */
  extra_content?: unknown;
}

/** A piece of a reply that holds thoughts, as its provider sent it. It alone reads it, and wants it back. */
export type ThoughtfulBlock = Record<string, unknown>;

export interface TurnResult {
  text: string;
  toolCalls: ToolCall[];
  /** `null` when none was told, or one that nobody knows. */
  finishReason: "stop" | "length" | "tool_calls" | null;
  inputTokens?: number;
  outputTokens?: number;
  thinking?: ThoughtfulBlock[];
}

/** A provider's stored key, ready for use. */
export interface ResolvedCredential {
  id: string;
  secret: string;
  baseUrl?: string;
}

export interface ProviderAdapter {
  /** "llama", or as `shared/ai/providers.ts` has it. */
  id: string;
  authType: "api-key" | "none";
  /** Fails with a message for the person. */
  runTurn: (input: TurnInput, context: TurnContext) => Promise<TurnResult>;
  validateCredential?: (credential: ResolvedCredential) => Promise<CredentialTestResult>;
  /** Empty in place of any failure. */
  listModels?: (credential: ResolvedCredential) => Promise<ProviderModelInfo[]>;
}

/** The providers by their ids, in the order in which they were registered. */
export class ProviderRegistry {
  #adapters = new Map<string, ProviderAdapter>();

  register(adapter: ProviderAdapter): void {
    if (this.has(adapter.id)) throw new Error(`provider already registered: ${adapter.id}`);
    this.#adapters.set(adapter.id, adapter);
  }

  /** Registers an adapter, also in the place of another. */
  replace(adapter: ProviderAdapter): void {
    this.#adapters.set(adapter.id, adapter);
  }

  unregister(id: string): void {
    this.#adapters.delete(id);
  }

  get(id: string): ProviderAdapter {
    const adapter = this.#adapters.get(id);
    if (!adapter) throw new Error(`unknown ai provider: ${id}`);
    return adapter;
  }

  has(id: string): boolean {
    return this.#adapters.has(id);
  }

  list(): ProviderAdapter[] {
    return Array.from(this.#adapters.values());
  }
}

export const providerRegistry = new ProviderRegistry();

/** How every wait of a run ends when the person stops it. */
export function abortFailure(): Error {
  return Object.assign(new Error("aborted"), { name: "AbortError" });
}
