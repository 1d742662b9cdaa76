import type { AiToolName } from "../../shared/ai/tool-names";

/** What a tool is doing, in the words of the person. */
export function describeRunningTool(name: string, args: Record<string, unknown> | null): string {
  if (!args) return name;
  const read = (key: string, otherwise = "?") => String(args[key] ?? otherwise);
  switch (name as AiToolName) {
    case "read_note":
      return `Reading ${read("path", "…")}`;
    case "list_notes":
      return args.folder ? `Listing notes in ${read("folder")}` : "Listing notes";
    case "search_notes":
      return `Searching notes for "${read("query", "")}"`;
    case "search_bible":
      return `Searching the Bible for "${read("query", "")}"`;
    case "get_verse":
      return `Looking up ${read("book")} ${read("chapter")}:${read("verse")}`;
    case "get_chapter":
      return `Looking up ${read("book")} ${read("chapter")}`;
    case "rename_note":
      return `Renaming ${read("path")} → ${read("new_path")}`;
    case "apply_slash_command": {
      const id = typeof args.id === "string" ? args.id : "";
      const label = id.replace(/^slash:/, "").replaceAll("-", " ");
      return label === "" ? "Running slash command" : `Running /${label}`;
    }
    default:
      return name;
  }
}

/** What a tool wants to do that asks first. */
export function describeApprovalIntent(name: string, args: Record<string, unknown> | null): string {
  if (!args) return name;
  switch (name as AiToolName) {
    case "create_note_pack": {
      const count = (Array.isArray(args.notes) && args.notes.length) || "?";
      return `Create ${count} connected note${count === 1 ? "" : "s"}`;
    }
    case "delete_note":
      return `Delete note "${args.path ?? "?"}"`;
    default:
      return name;
  }
}
