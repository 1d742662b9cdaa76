import { readFile } from "../../study/note-files";
import type { ToolContext } from "./registry";
import { safeJoinForPreview } from "./study-paths";

const PREVIEW_BODY_CHARS = 600;

/** The beginning of a text, and how much more there is of it. */
export function truncatePreview(text: string, maximum = PREVIEW_BODY_CHARS): string {
  if (text.length <= maximum) return text;
  return `${text.slice(0, maximum)}\n…(${text.length - maximum} more chars)`;
}

/** What a note says; empty when that can't be told, as a preview never fails. */
export async function readForPreview(context: ToolContext, path: string): Promise<string> {
  const absolutePath = await safeJoinForPreview(context, path);
  return absolutePath === null ? "" : readFile(absolutePath).catch(() => "");
}

export function firstLines(text: string): string {
  return text.split("\n", 6).join("\n");
}
