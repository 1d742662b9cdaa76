import type { AiChatEvent } from "../../shared/ai/chat";
import { broadcast } from "../frame/windows";

/** Tells every window what a run does. */
export function emit(event: AiChatEvent): void {
  broadcast("ai:event", event);
}
