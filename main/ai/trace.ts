import type { ChatRequest } from "../../shared/ai/chat";

/** What a run did, step by step, to find out later why. */
export interface ChatTrace
  extends Pick<ChatRequest, "conversationId" | "provider" | "model" | "mode"> {
  id: string;
  startedAt: string;
  entries: { at: string; event: string; detail: Record<string, unknown> }[];
}

const TRACE_LIMIT = 25;

/** Of the runs that ended well, the oldest first. To be looked at with a debugger. */
const traces = new Map<string, ChatTrace>();

/** `null` for a run that keeps none. */
export function createTrace(request: ChatRequest): ChatTrace | null {
  if (!request.debugTrace && !process.env.QUILLMARSH_DEV) return null;
  const { conversationId, provider, model, mode } = request;
  const chance = Math.random().toString(36).slice(2, 8).padEnd(6, "0");
  const id = `trace-${Date.now()}-${chance}`;
  const startedAt = new Date().toISOString();
  return { id, conversationId, provider, model, mode, startedAt, entries: [] };
}

export function trace(
  chatTrace: ChatTrace | null,
  event: string,
  detail: Record<string, unknown>,
): void {
  chatTrace?.entries.push({ at: new Date().toISOString(), event, detail });
}

export function storeTrace(chatTrace: ChatTrace | null): void {
  if (!chatTrace) return;
  traces.set(chatTrace.id, chatTrace);
  for (const id of traces.keys()) {
    if (traces.size <= TRACE_LIMIT) break;
    traces.delete(id);
  }
}
