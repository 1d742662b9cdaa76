import type { AiSlashCommandId } from "../../shared/ai/slash-commands";
import type { NavigateTarget } from "../../shared/app";
import { broadcast } from "./windows";

// What the back end asks of the windows. None of them answers.

/** Has every window open a note, a chapter or a verse. */
export function broadcastNavigate(target: NavigateTarget): void {
  broadcast("study:navigate", target);
}

/** Has every window run a slash command in its current editor, if there is one. */
export function broadcastApplySlashCommand(id: AiSlashCommandId): void {
  broadcast("study:apply-slash-command", id);
}
