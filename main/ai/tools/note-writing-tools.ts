/*
 * Lets the model rename, create, extend, empty and delete notes, and run a slash command in the
 * open editor. A note's tool resolves its path first, checks what must or mustn't exist, changes
 * the disk, and in renaming and creating then tells the rest of the app. Appending and clearing
 * hand a function from old text to new to a shared changer instead of writing themselves. Most
 * tools also offer a preview, which works from the arguments or a forgiving read. All are
 * registered as sequential, so that no two of them run side by side.
 */
import { dirname } from "node:path";
import { AI_SLASH_COMMANDS, isAiSlashCommandId } from "../../../shared/ai/slash-commands";
import { withLineEndsOf, withPlainLineEnds } from "../../../shared/line-ends";
import { appendWithSeparator } from "../../../shared/markdown-text";
import { UNLISTED_FOLDERS } from "../../../shared/study";
import { makeFolder } from "../../frame/make-folder";
import { broadcastApplySlashCommand, broadcastNavigate } from "../../frame/window-requests";
import { broadcastFileContentChanged, broadcastFileMoved } from "../../notes/content-changes";
import { inTurn } from "../../notes/turns";
import { moveEntry } from "../../study/moves";
import { deleteFile } from "../../study/note-files";
import { getNewText, getString } from "./arguments";
import { changeNote, findNote } from "./note-changes";
import { createNotePack } from "./note-pack-tool";
import { firstLines, readForPreview, truncatePreview } from "./previews";
import { type AiTool, defineTools, succeeded, ToolError } from "./registry";
import {
  createNoteFile,
  diskFailure,
  relativeToStudy,
  requireFileExists,
  requireFileMissing,
  requireVisible,
} from "./study-paths";

const renameNote: AiTool<{ path: string; newPath: string }> = {
  name: "rename_note",
  parse: (args) => ({ path: getString(args, "path"), newPath: getString(args, "new_path") }),
  async execute({ path, newPath }, context) {
    const from = (await findNote(context, path, "Rename")).absolutePath;
    const to = (await findNote(context, newPath, "Rename", "new_path")).absolutePath;
    // Only the target is held to this rule here; the source is merely looked up.
    requireVisible(context, to, newPath, "Rename", "new_path");
    // "Topics/Paul.md" gives the folder "Topics" and a rest of one part. "Paul.md" gives an empty
    // rest, which tells a note at the top of the study from one in a folder.
    const [folder = "", ...rest] = relativeToStudy(context, to).split("/");
    const isUnlisted = rest.length > 0 && UNLISTED_FOLDERS.includes(folder);
    // A note that already lies in the unlisted folder may be renamed within it. The added slash
    // keeps a folder whose name merely begins the same from passing.
    if (isUnlisted && !relativeToStudy(context, from).startsWith(`${folder}/`)) {
      throw new ToolError(
        `Error: invalid new_path "${newPath}". The user would not see the note there: no list shows the notes in "${folder}".`,
        "Rename failed: invalid new_path",
      );
    }
    // Compares the resolved paths. It has to come before the turn, where an existing note would
    // otherwise be reported as a target that is already taken.
    if (from === to) {
      throw new ToolError(
        `Error: new_path is the same as path ("${path}"). Pick a different name.`,
        "Rename failed: same path",
      );
    }
    // Holds the turns of both paths, so that what the two checks find still holds for the move as
    // far as others take turns too.
    await inTurn([from, to], async () => {
      const missing = `Error: source note "${path}" does not exist.`;
      await requireFileExists(from, path, "Rename", missing);
      await requireFileMissing(to, newPath, "Rename", "rename");
      try {
        // The target may name a folder that doesn't exist yet. Making it after the checks means
        // that a refused rename leaves no empty folder behind.
        await makeFolder(dirname(to));
        await moveEntry(from, to);
      } catch (error) {
        const { message } = error as Error;
        throw new ToolError(
          `Error renaming "${path}" → "${newPath}": ${message}`,
          `Rename failed: ${path}`,
        );
      }
      broadcastFileMoved(from, to); // in the turn, as something else may then take the old path
    });
    // Reached only after a successful move, since every failure throws. Both paths have changed:
    // the old one has lost its text and the new one has gained it.
    broadcastFileContentChanged(from);
    broadcastFileContentChanged(to);
    broadcastNavigate({ kind: "note", absolutePath: to });
    return succeeded(
      `Renamed "${path}" → "${newPath}". Contents unchanged. The user's editor now shows the renamed note.`,
      `Renamed ${path} → ${newPath}`,
    );
  },
  // Built from the arguments alone, so it can describe a rename that execute will then refuse.
  preview: ({ path, newPath }) => ({
    preview: `Rename "${path}" → "${newPath}". The file's contents are unchanged; only its name changes.`,
  }),
};

const createNote: AiTool<{ path: string; body: string }> = {
  name: "create_note",
  parse: (args) => ({
    path: getString(args, "path"),
    body: getNewText(args, "body", "Create"),
  }),
  async execute({ path, body }, context) {
    const { absolutePath } = await findNote(context, path, "Create");
    requireVisible(context, absolutePath, path, "Create");
    // Check and write share one turn; otherwise another writer could make the note between them
    // and have its text overwritten or the write fail.
    await inTurn(absolutePath, async () => {
      await requireFileMissing(absolutePath, path, "Create");
      await createNoteFile(absolutePath, body).catch((error) => {
        throw diskFailure("writing", path, "Create", error);
      });
    });
    broadcastFileContentChanged(absolutePath);
    return succeeded(`Created "${path}" (${body.length} characters).`, `Created ${path}`);
  },
  // A body of 750 characters is shown as its first 600, followed by a note that 150 more exist.
  preview: ({ path, body }) => ({
    preview: `Create new note "${path}" with this content:\n\n${truncatePreview(body)}`,
  }),
};

const appendToNote: AiTool<{ path: string; body: string }> = {
  name: "append_to_note",
  parse: (args) => ({
    path: getString(args, "path"),
    body: getNewText(args, "body", "Append"),
  }),
  async execute({ path, body }, context) {
    const note = await findNote(context, path, "Append");
    // The function gets the note's text and must return the whole new text, not just the addition.
    await changeNote(note, (text) => {
      // Both sides are brought to plain line ends before they are joined, so that a note with
      // Windows line ends doesn't end up with a mixture.
      const plainText = appendWithSeparator(withPlainLineEnds(text), withPlainLineEnds(body));
      // The old text serves as the model for the line ends of the result.
      return withLineEndsOf(text, plainText);
    });
    // Counts the body as it was sent, without any separator put before it.
    return succeeded(`Appended ${body.length} characters to "${path}".`, `Appended to ${path}`);
  },
  preview: ({ path, body }) => ({ preview: `Append to "${path}":\n\n${truncatePreview(body)}` }),
};

const clearNote: AiTool<{ path: string }> = {
  name: "clear_note",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const note = await findNote(context, path, "Clear");
    await requireFileExists(note.absolutePath, path, "Clear");
    // Ignores the old text, so whatever the note holds by then is dropped. The last argument only
    // sets the wording of a failure.
    await changeNote(note, () => "", { doing: "clearing" });
    return succeeded(
      `Cleared "${path}". The note now has empty contents. Do not call any further tools on this note unless the user asks.`,
      `Cleared ${path}`,
    );
  },
  async preview({ path }, context) {
    const text = await readForPreview(context, path);
    const intro = `Empty out "${path}"`;
    // An unreadable or missing note also reads as empty, so this short form covers those cases
    // too; execute reports the missing file.
    if (text === "") return { preview: `${intro}.` };
    const warning = "The contents below will be replaced with an empty file:";
    return {
      preview: `${intro} (currently ${text.length} chars). ${warning}\n\n${firstLines(text)}`,
    };
  },
};

const deleteNote: AiTool<{ path: string }> = {
  name: "delete_note",
  parse: (args) => ({ path: getString(args, "path") }),
  async execute({ path }, context) {
    const { absolutePath } = await findNote(context, path, "Delete");
    await requireFileExists(absolutePath, path, "Delete");
    // Turns a raw disk error into one that names the action and the path the model sent.
    await deleteFile(absolutePath).catch((error) => {
      throw diskFailure("deleting", path, "Delete", error);
    });
    return succeeded(
      `Moved "${path}" to trash. (Recoverable from the OS trash if needed.)`,
      `Deleted ${path}`,
    );
  },
  async preview({ path }, context) {
    // Empty for an unreadable note as well, which then gets the bare sentence without an excerpt.
    const text = await readForPreview(context, path);
    const intro = `Move "${path}" to trash.`;
    return { preview: text === "" ? intro : `${intro} First few lines:\n\n${firstLines(text)}` };
  },
};

const applySlashCommand: AiTool<(typeof AI_SLASH_COMMANDS)[number]["id"]> = {
  name: "apply_slash_command",
  // A known id passes at once. Of the rest, an empty one is reported as missing and any other as
  // unknown, with the valid ids listed so that the model can choose again.
  parse(args) {
    const id = getString(args, "id");
    if (isAiSlashCommandId(id)) return id;
    if (id === "") {
      throw new ToolError(
        'Error: missing required field "id".',
        "Slash command failed: missing id",
      );
    }
    const ids = AI_SLASH_COMMANDS.map((command) => command.id).join(", ");
    throw new ToolError(
      `Error: "${id}" is not an AI-runnable slash command. Valid ids: ${ids}.`,
      `Slash command failed: unknown id "${id}"`,
    );
  },
  async execute(id) {
    // Nothing comes back from the window, so success here means that the command was sent; the
    // result's wording allows for an editor that did nothing.
    broadcastApplySlashCommand(id);
    // The summary drops the prefix and all hyphens: "slash:make-list" would read "Applied make
    // list".
    return succeeded(
      `Ran "${id}" on the active editor. If nothing visibly changed, the user may have no editor pane focused — ask them to open a note first.`,
      `Applied ${id.replace("slash:", "").replaceAll("-", " ")}`,
    );
  },
};

/** What writes, moves and deletes whole notes, and what formats the open one. */
export const NOTE_WRITING_TOOLS = [
  ...defineTools("fs", "sequential", [
    renameNote,
    createNote,
    createNotePack,
    appendToNote,
    clearNote,
    deleteNote,
  ]),
  ...defineTools("editor", "sequential", [applySlashCommand]),
];
