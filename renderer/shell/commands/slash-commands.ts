import { isAiSlashCommandId } from "../../../shared/ai/slash-commands";
import type { AttachmentKind, StudyAttachment } from "../../../shared/study";
import type { EditorHandle } from "../../editor/editor-handle";
import { canBeEmbedded } from "../../media/attachment-names";
import type { AppCommand } from "../../ui/app-command";
import type { Toast } from "../../ui/toasts";

interface SlashDeps {
  /** The window's commands: those that are marked for it come first. */
  listed: readonly AppCommand[];
  /** The focused pane's editor. Each command asks when it runs. */
  getEditor: () => EditorHandle | null;
  /** Asks for the name of a note to link to; `null` when the person gives none. */
  pickLinkTarget: () => Promise<string | null>;
  /** Asks for a file to embed: one of the study, or the wish to take one from the disk. */
  pickAttachment: (kind: AttachmentKind | "any") => Promise<StudyAttachment | "browse" | null>;
  showBiblePanel: () => void;
  notify: (toast: Omit<Toast, "id">) => void;
}

/** What the levels of headings are for, the first one first. */
const HEADINGS = [
  "Large section title",
  "Medium section title",
  "Small section title",
  "Sub-heading",
  "Smaller sub-heading",
  "Smallest heading level",
];

const EMPTY_TABLE = [
  "| Column 1 | Column 2 | Column 3 |",
  "| --- | --- | --- |",
  "|  |  |  |",
  "",
].join("\n");
const FIRST_CELL = "| ".length;

/** What "/" offers in a note. Without an editor most of it does nothing. */
export function createSlashCommands(deps: SlashDeps): readonly AppCommand[] {
  const { listed, getEditor, pickLinkTarget, pickAttachment, showBiblePanel, notify } = deps;
  const withEditor = (edit: (editor: EditorHandle) => unknown) => () => {
    const editor = getEditor();
    return editor && edit(editor);
  };
  const toggle = (prefix: string) => withEditor((editor) => editor.togglePrefix(prefix));
  const wrap = (before: string, after: string, placeholder: string) =>
    withEditor((editor) => editor.wrapSelection(before, after, placeholder));
  const insertBlock = (text: string, caretOffset?: number) =>
    withEditor((editor) => editor.insertBlock(text, caretOffset));
  const insert = (text: string) => withEditor((editor) => editor.insertWords(text));
  const embed = (kind: AttachmentKind | "any") =>
    withEditor(async (editor) => {
      const picked = await pickAttachment(kind);
      if (picked === "browse") return editor.attachByPicker(kind);
      if (picked && canBeEmbedded(picked.relPath)) {
        return editor.insertExistingAttachment(picked.relPath);
      }
      editor.focus();
      if (!picked) return;
      const message = `“${picked.relPath}” can’t be embedded, as its name holds “#”, “[”, “]”, “|” or “..”. Rename it first.`;
      notify({ kind: "warning", message });
    });
  /** The caret goes to the end of the title line. */
  const insertCallout = (type: string) => {
    const title = `> [!${type}] `;
    return insertBlock(`${title}\n> `, title.length);
  };

  return [
    ...listed.filter(({ slash }) => slash),
    ...HEADINGS.map(
      (description, i): AppCommand => ({
        id: `slash:heading-${i + 1}`,
        name: `Heading ${i + 1}`,
        description,
        category: "Format",
        action: withEditor((editor) => editor.cyclePrefix([`${"#".repeat(i + 1)} `])),
      }),
    ),
    {
      id: "slash:bold",
      name: "Bold",
      description: "Make selected text bold",
      category: "Format",
      action: wrap("**", "**", "bold"),
    },
    {
      id: "slash:italic",
      name: "Italic",
      description: "Emphasise selected text",
      category: "Format",
      action: wrap("*", "*", "italic"),
    },
    {
      id: "slash:highlight",
      name: "Highlight",
      description: "Mark text with a highlight",
      category: "Format",
      action: wrap("==", "==", "highlight"),
    },
    {
      id: "slash:strikethrough",
      name: "Strikethrough",
      description: "Cross out selected text",
      category: "Format",
      action: wrap("~~", "~~", "strike"),
    },
    {
      id: "slash:inline-code",
      name: "Inline code",
      description: "Monospaced inline code span",
      category: "Format",
      action: wrap("`", "`", "code"),
    },
    {
      id: "slash:code-block",
      name: "Code block",
      description: "Fenced code block",
      category: "Insert",
      action: insertBlock("```\n\n```", 4),
    },
    {
      id: "slash:bullet-list",
      name: "Bullet list",
      description: "Start a bulleted list",
      category: "Format",
      action: toggle("- "),
    },
    {
      id: "slash:numbered-list",
      name: "Numbered list",
      description: "Start an ordered list",
      category: "Format",
      action: toggle("1. "),
    },
    {
      id: "slash:task-list",
      name: "Task list",
      description: "Checkable to-do items",
      category: "Format",
      action: toggle("- [ ] "),
    },
    {
      id: "slash:quote",
      name: "Quote",
      description: "Block quotation",
      category: "Format",
      action: toggle("> "),
    },
    {
      id: "slash:callout-note",
      name: "Note block",
      description: "Inline note with a title",
      category: "Insert",
      action: insertCallout("note"),
    },
    {
      id: "slash:callout-insight",
      name: "Insight",
      description: "Highlighted observation or tip",
      category: "Insert",
      action: insertCallout("tip"),
    },
    {
      id: "slash:callout-important",
      name: "Important",
      description: "Emphasised note that demands attention",
      category: "Insert",
      action: insertCallout("important"),
    },
    {
      id: "slash:callout-quote",
      name: "Quote block",
      description: "Attributed quotation or citation",
      category: "Insert",
      action: insertCallout("quote"),
    },
    {
      id: "slash:divider",
      name: "Divider",
      description: "Horizontal rule",
      category: "Insert",
      action: insertBlock("---\n"),
    },
    {
      id: "slash:link",
      name: "Link",
      description: "Insert a web link",
      category: "Insert",
      action: wrap("[", "](https://)", "link text"),
    },
    {
      id: "slash:wikilink",
      name: "Link to note",
      description: "Pick another note to link to",
      category: "Insert",
      action: withEditor(async (editor) => {
        const name = await pickLinkTarget();
        if (name !== null) editor.insertAtCursor(`[[${name}]]`);
      }),
    },
    {
      id: "slash:image",
      name: "Image",
      description: "Embed an image from the vault, or import a new one",
      category: "Insert",
      action: embed("image"),
    },
    {
      id: "slash:pdf",
      name: "PDF",
      description: "Embed a PDF from the vault, or import a new one",
      category: "Insert",
      action: embed("pdf"),
    },
    {
      id: "slash:audio",
      name: "Audio",
      description: "Embed audio from the vault, or import a new file",
      category: "Insert",
      action: embed("audio"),
    },
    {
      id: "slash:video",
      name: "Video",
      description: "Embed video from the vault, or import a new file",
      category: "Insert",
      action: embed("video"),
    },
    {
      id: "slash:embed",
      name: "Attach file",
      description: "Embed any attachment from the vault, or import a new file",
      category: "Insert",
      action: embed("any"),
    },
    {
      id: "slash:record-audio",
      name: "Record audio",
      description: "Record a voice memo and embed it here",
      category: "Insert",
      action: withEditor((editor) => editor.startAudioRecording()),
    },
    {
      id: "slash:record-video",
      name: "Record video",
      description: "Record from your camera and embed it here",
      category: "Insert",
      action: withEditor((editor) => editor.startVideoRecording()),
    },
    {
      id: "slash:table",
      name: "Table",
      description: "Insert a Markdown table",
      category: "Insert",
      action: insertBlock(EMPTY_TABLE, FIRST_CELL),
    },
    {
      id: "slash:footnote",
      name: "Footnote",
      description: "Insert a footnote reference and definition",
      category: "Insert",
      action: withEditor((editor) => editor.insertFootnote()),
    },
    {
      id: "slash:math-block",
      name: "Math block",
      description: "Display math equation ($$…$$)",
      category: "Insert",
      action: insertBlock("$$\n\n$$", 3),
    },
    {
      id: "slash:inline-math",
      name: "Inline math",
      description: "Inline math expression ($…$)",
      category: "Insert",
      action: wrap("$", "$", "x"),
    },
    {
      id: "slash:tag",
      name: "Tag",
      description: "Insert a #tag",
      category: "Insert",
      action: insert("#tag"),
    },
    {
      id: "slash:comment",
      name: "Comment",
      description: "Hidden note (%%comment%%)",
      category: "Insert",
      action: wrap("%%", "%%", "comment"),
    },
    {
      id: "slash:insert-bible-ref",
      name: "Insert Bible reference",
      description: "Open the Bible picker",
      category: "Insert",
      action: showBiblePanel,
    },
    {
      id: "slash:insert-today",
      name: "Insert today's date",
      description: "Today in ISO format",
      category: "Insert",
      action() {
        const today = formatDate(new Date());
        if (getEditor()) insert(today)();
        else notify({ kind: "info", message: today });
      },
    },
  ];
}

/** Runs what the assistant asks for, if that is something it may. */
export function applySlashCommand(commands: readonly AppCommand[], id: string): void {
  if (isAiSlashCommandId(id)) void commands.find((command) => command.id === id)?.action();
}

function formatDate(date: Date): string {
  const month = `${date.getMonth() + 1}`.padStart(2, "0");
  const day = `${date.getDate()}`.padStart(2, "0");
  return `${date.getFullYear()}-${month}-${day}`;
}
