import type { ChatRequest } from "../../shared/ai/chat";
import { onAskingPageGone } from "../frame/windows";
import { declineApprovalsFor } from "./approvals";
import { runChat } from "./chat-loop";
import { emit } from "./events";

/** What ends the run of each conversation that has one. */
const inFlight = new Map<string, AbortController>();

/** Answers a request of the window, in place of what still runs for the same conversation. */
export async function startChat(request: ChatRequest): Promise<void> {
  const { conversationId } = request;
  cancelChat(conversationId);
  const abort = new AbortController();
  inFlight.set(conversationId, abort);
  // Nobody could read the answer any more, or stop what it writes.
  const stopListening = onAskingPageGone(() => {
    if (inFlight.get(conversationId) === abort) cancelChat(conversationId);
  });
  try {
    await runChat(request, abort.signal);
  } catch (error) {
    const { name, message } = error instanceof Error ? error : { name: "", message: String(error) };
    if (abort.signal.aborted || name === "AbortError") {
      emit({ kind: "done", conversationId, stopReason: "cancelled" });
    } else {
      emit({ kind: "error", conversationId, message, retryable: true });
      emit({ kind: "done", conversationId, stopReason: "error" });
    }
  } finally {
    stopListening();
    if (inFlight.get(conversationId) === abort) inFlight.delete(conversationId);
  }
}

/** Ends a run at the person's wish. A window that has missed its end, as in a break of the line, is told. */
export function stopChat(conversationId: string): void {
  if (inFlight.has(conversationId)) cancelChat(conversationId);
  else emit({ kind: "done", conversationId, stopReason: "cancelled" });
}

/** Ends the run of a conversation. Tools that have begun go on to their end. */
export function cancelChat(conversationId: string): void {
  const abort = inFlight.get(conversationId);
  if (!abort) return;
  abort.abort();
  declineApprovalsFor(conversationId); // the run waits for no one any more
}

/** Nobody is left to read an answer or to allow anything. */
export function cleanupAfterRendererGone(): void {
  for (const conversationId of inFlight.keys()) cancelChat(conversationId);
}
