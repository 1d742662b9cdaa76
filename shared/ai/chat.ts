/** What a turn of the user is about. "auto" leaves it open. */
export type AgentMode =
  | "graph_action"
  | "note_create_pack"
  | "bible_research"
  | "formatting"
  | "note_edit"
  | "chat"
  | "auto";

export interface ChatRequest {
  conversationId: string;
  /** "llama", or an id of `providers.ts`. */
  provider: string;
  /** For the trace only: the provider takes its model from the settings. */
  model?: string;
  mode?: AgentMode;
  /** The whole conversation, oldest first, the system message included. */
  messages: ChatMessage[];
  enableTools?: boolean;
  /** Names of the tools to offer; left out, all of them. */
  toolAllowList?: string[];
  /** 0.7 when left out. */
  temperature?: number;
  /** Limit of one reply; 1024 when left out. */
  maxTokens?: number;
  /** How many tokens the model can hold; 0 or left out when unknown. */
  contextLimit?: number;
  studyRoot?: string;
  /** Keep a trace of the run. */
  debugTrace?: boolean;
}

/** What is told of a call that the person has declined. */
export const DECLINED_SUMMARY = "Declined by user";

/** Written as the chat-completions protocol has it, because it is sent on unchanged. */
export type ChatMessage =
  | { role: "system" | "user"; content: string }
  | { role: "assistant"; content: string; tool_calls?: HistoryToolCall[] }
  | { role: "tool"; content: string; tool_call_id: string };

export interface HistoryToolCall {
  id: string;
  type: "function";
  function: {
    name: string;
    /** As the model wrote it: meant to be a JSON object, but it may not parse. */
    arguments: string;
  };
  /** What the provider has sent with it, and wants back. */
  extra_content?: unknown;
}

export type AiChatEvent = { conversationId: string } & (
  | { kind: "preparing" }
  | { kind: "agent-step"; text: string }
  | {
      kind: "text-delta";
      /** The new piece alone. */
      text: string;
    }
  | {
      kind: "tool-call-arg-delta";
      callId: string;
      name: string;
      /** All the argument text so far, not the new piece alone. */
      args: string;
    }
  | {
      kind: "tool-call-start";
      callId: string;
      name: string;
      /** `null` when the model's text is not a JSON object. */
      args: Record<string, unknown> | null;
      requiresApproval: boolean;
      destructive: boolean;
      /** What the call would do, for the user who is to approve it. */
      preview?: string;
    }
  | { kind: "tool-call-result"; callId: string; ok: boolean; summary: string }
  | { kind: "error"; message: string; retryable: boolean }
  | ({ kind: "done"; stopReason: "end" | "length" | "cancelled" | "error" } & TokenUsage)
  | { kind: "trace-ready"; traceId: string }
);

/** Tokens of a whole run; left out when it was cut short or the provider did not report them. */
export interface TokenUsage {
  inputTokens?: number;
  outputTokens?: number;
  /** What the last turn alone has read: so full is the model's context by now. */
  contextTokens?: number;
}

export type ToolApprovalDecision = "approve" | "decline";
