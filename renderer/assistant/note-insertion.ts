import type { BibleVerse, VerseRef } from "../../shared/bible/records";
import { formatVerseAsBlockquote } from "../../shared/bible/verse-texts";
import { toMarkdownBlockquote, toMarkdownHighlight } from "../../shared/markdown-text";
import { basename } from "../../shared/paths";
import type { TabPath } from "../../shared/workspace";
import type { EditorHandle } from "../editor/editor-handle";
import { readLineStart } from "../markdown/line-start";
import { errorText } from "../ui/error-text";
import { isSpecialPath } from "../workspace/tab-paths";

export type InsertionResult =
  | {
      ok: true;
      mode: "editor-cursor" | "editor-block" | "file-append";
      path: TabPath | null;
    }
  | { ok: false; reason: "empty-content" | "no-active-note" }
  | { ok: false; reason: "write-failed"; message: string };

interface InsertionDeps {
  /** The focused pane's; `null` while it shows none. */
  getEditor: () => EditorHandle | null;
  getActivePath: () => TabPath | null;
  /** Adds a text to the end of a note, whether or not it is open, and fails when it can't be saved. */
  appendToNote: (path: TabPath, text: string) => Promise<void>;
  /** Tells whether the text has reached the clipboard. */
  copyText: (text: string) => Promise<boolean>;
}

export type NoteInsertionService = ReturnType<typeof createNoteInsertionService>;

/**
 * Puts texts into the open note: in its editor, and without one at the note's end. Selected words are what
 * the person has asked about, so they stay. Never fails.
 */
export function createNoteInsertionService(deps: InsertionDeps) {
  const { getEditor, getActivePath, appendToNote, copyText } = deps;

  async function append(text: string): Promise<InsertionResult> {
    const path = getActivePath();
    if (path === null || isSpecialPath(path)) return { ok: false, reason: "no-active-note" };
    try {
      await appendToNote(path, text);
      return { ok: true, mode: "file-append", path };
    } catch (error) {
      return { ok: false, reason: "write-failed", message: errorText(error) };
    }
  }

  async function insert(text: string, isBlock: boolean): Promise<InsertionResult> {
    if (text === "") return { ok: false, reason: "empty-content" };
    const editor = getEditor();
    if (!editor) return append(text);
    if (isBlock) editor.insertQuote(text);
    else editor.insertWords(text);
    return { ok: true, mode: isBlock ? "editor-block" : "editor-cursor", path: getActivePath() };
  }

  /** One line goes on with words that stand before it, but for those of a heading. Anything else is a block. */
  function insertAtCursor(text: string): Promise<InsertionResult> {
    const words = text.trim();
    const editor = getEditor();
    const { from = 0, to = 0, surroundingLineText = "" } = editor?.getCursorContext() ?? {};
    const line = surroundingLineText.trim();
    const isBefore = from === to && /^\n?$/.test(editor?.getContent().charAt(from - 1) ?? "");
    const areLines = !isBefore && !`${words}${line}`.includes("\n");
    const isInline = areLines && !readLineStart(words).length && !readLineStart(line).heading;
    return insert(words, !isInline);
  }

  return {
    /** Whether the text has reached the clipboard. */
    copy: async (text: string): Promise<boolean> => text !== "" && copyText(text),
    insertAtCursor,
    insertAsHighlight: (text: string) => insertAtCursor(toMarkdownHighlight(text)),
    insertAsQuote: (text: string, attribution?: string) =>
      insert(text.trim() === "" ? "" : toMarkdownBlockquote(text.trim(), attribution), true),
    async appendToActiveNote(text: string): Promise<InsertionResult> {
      if (text.trim() === "") return { ok: false, reason: "empty-content" };
      return append(text.trim());
    },
    insertVerse: (ref: VerseRef, verses: readonly BibleVerse[], translationLabel = "KJV") =>
      insert(
        verses.length === 0 ? "" : formatVerseAsBlockquote(ref, verses, translationLabel),
        true,
      ),
  };
}

/** What the person reads of it, beginning with what was done: "Quoted ✓". */
export function describeResult(result: InsertionResult, verb: string): string {
  if (result.ok) {
    if (result.mode !== "file-append" || !result.path) return `${verb} ✓`;
    return `Appended to ${basename(result.path)} ✓`;
  }
  switch (result.reason) {
    case "no-active-note":
      return "Open a note first";
    case "empty-content":
      return "Nothing to insert";
    case "write-failed":
      return result.message || "Failed";
  }
}
