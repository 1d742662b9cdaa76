/*
 * Connects the window's AI requests to the code that runs chats and settles approvals, and has the
 * runs cleaned up once all windows are closed.
 */
import { createIpcHandler } from "../frame/ipc";
import { onAllWindowsClosed } from "../frame/windows";
import { resolveApproval } from "./approvals";
import { cleanupAfterRendererGone, startChat, stopChat } from "./run-control";
import { registerAllTools } from "./tools/all-tools";

export function registerAiHandlers(): void {
  registerAllTools();
  // The promise isn't returned, so the request is answered before the run ends, and a rejection is
  // only logged.
  createIpcHandler("ai:chat", (_sender, request) => {
    // The window hears by events how it goes.
    startChat(request).catch((error) => console.error("[ai] a chat could not begin", error));
  });
  createIpcHandler("ai:cancel-chat", (_sender, conversationId) => stopChat(conversationId));
  createIpcHandler("ai:approve-tool", (_sender, conversationId, callId, decision) =>
    resolveApproval(conversationId, callId, decision),
  );
  onAllWindowsClosed(cleanupAfterRendererGone);
}
