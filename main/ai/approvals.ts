/** A call that waits for the person's click. */
interface PendingApproval {
  conversationId: string;
  resolve: (decision: string) => void;
}

/**
 * By conversation and call: calls in two chats may have the same id, and a click counts for the one
 * that it was made for.
 */
const pendingApprovals = new Map<string, PendingApproval>();

/** Resolves with the person's decision: "approve", and anything else declines. */
export function awaitApproval(conversationId: string, callId: string): Promise<string> {
  resolveApproval(conversationId, callId, "decline"); // nobody is left waiting for an earlier one
  return new Promise((resolve) => {
    pendingApprovals.set(keyOf(conversationId, callId), { conversationId, resolve });
  });
}

/** Does nothing when the call doesn't wait, or no longer. */
export function resolveApproval(conversationId: string, callId: string, decision: string): void {
  const key = keyOf(conversationId, callId);
  const approval = pendingApprovals.get(key);
  pendingApprovals.delete(key);
  approval?.resolve(decision);
}

export function declineApprovalsFor(conversationId: string): void {
  for (const [key, approval] of pendingApprovals) {
    if (approval.conversationId !== conversationId) continue;
    pendingApprovals.delete(key);
    approval.resolve("decline");
  }
}

function keyOf(conversationId: string, callId: string): string {
  return JSON.stringify([conversationId, callId]);
}
