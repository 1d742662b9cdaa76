/** The slash commands with which the assistant may format a note, as its model gets to know them. */
export const AI_SLASH_COMMANDS = [
  { id: "slash:heading-1", description: "Turn the current line into a Heading 1." },
  { id: "slash:heading-2", description: "Turn the current line into a Heading 2." },
  { id: "slash:heading-3", description: "Turn the current line into a Heading 3." },
  { id: "slash:heading-4", description: "Turn the current line into a Heading 4." },
  { id: "slash:heading-5", description: "Turn the current line into a Heading 5." },
  { id: "slash:heading-6", description: "Turn the current line into a Heading 6." },
  { id: "slash:bold", description: "Bold the current selection (or insert a bold placeholder)." },
  { id: "slash:italic", description: "Italicise the current selection." },
  { id: "slash:highlight", description: "Highlight the current selection (==text==)." },
  { id: "slash:strikethrough", description: "Strike through the current selection." },
  { id: "slash:inline-code", description: "Wrap the current selection as inline code." },
  { id: "slash:code-block", description: "Insert a fenced code block." },
  { id: "slash:bullet-list", description: "Toggle the current line(s) as a bullet list." },
  { id: "slash:numbered-list", description: "Toggle the current line(s) as a numbered list." },
  { id: "slash:task-list", description: "Toggle the current line(s) as a task (checkbox) list." },
  { id: "slash:quote", description: "Toggle the current line(s) as a block quote." },
  { id: "slash:callout-note", description: "Insert a note callout block (> [!note])." },
  { id: "slash:callout-insight", description: "Insert a tip callout block (> [!tip])." },
  {
    id: "slash:callout-important",
    description: "Insert an important callout block (> [!important]).",
  },
  { id: "slash:callout-quote", description: "Insert a quote callout block (> [!quote])." },
  { id: "slash:divider", description: "Insert a horizontal rule (---)." },
  {
    id: "slash:link",
    description: "Wrap the current selection as a Markdown link with a https:// placeholder.",
  },
  { id: "slash:table", description: "Insert a 3×3 Markdown table skeleton." },
  {
    id: "slash:footnote",
    description: "Insert a footnote reference at the cursor and a definition stub below.",
  },
  { id: "slash:math-block", description: "Insert a display-math block ($$ … $$)." },
  { id: "slash:inline-math", description: "Wrap the current selection as inline math ($x$)." },
  { id: "slash:tag", description: "Insert a `#tag` placeholder at the cursor." },
  { id: "slash:comment", description: "Wrap the selection as a hidden comment (%%…%%)." },
  { id: "slash:insert-today", description: "Insert today's date in ISO format (YYYY-MM-DD)." },
] as const;

export type AiSlashCommandId = (typeof AI_SLASH_COMMANDS)[number]["id"];

const AI_SLASH_IDS: ReadonlySet<unknown> = new Set(AI_SLASH_COMMANDS.map(({ id }) => id));

export function isAiSlashCommandId(id: unknown): id is AiSlashCommandId {
  return AI_SLASH_IDS.has(id);
}
