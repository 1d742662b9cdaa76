import type { AiSlashCommandId } from "../../shared/ai/slash-commands";
import type { NavigateTarget } from "../../shared/app";
import { broadcast } from "./windows";

// What the back end asks of the windows. None of them answers.

/** Opens a note, a chapter or a verse in every window. */
export function broadcastNavigate(target: NavigateTarget): void {
  broadcast("study:navigate", target);
}

/** Runs a slash command in the current editor of every window that has one. */
export function broadcastApplySlashCommand(id: AiSlashCommandId): void {
  broadcast("study:apply-slash-command", id);
}
