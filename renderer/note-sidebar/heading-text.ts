import { isFullOfMarks } from "../../shared/markdown-text";

/** A heading's text as one reads it: links by their names, and no marks of Markdown. */
export function cleanHeadingText(text: string): string {
  if (isFullOfMarks(text)) return text;
  return text
    .replace(/\[\[([^\]|\n]+)(?:\|([^\]\n]+))?\]\]/g, (_link, target: string, alias?: string) =>
      (alias ?? target).trim(),
    )
    .replace(/`([^`\n]+)`/g, "$1")
    .replace(/\*\*([^*\n]+)\*\*/g, "$1")
    .replace(/\*([^*\n]+)\*/g, "$1")
    .replace(/_([^_\n]+)_/g, "$1");
}
