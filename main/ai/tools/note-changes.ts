import { broadcastFileContentChanged } from "../../notes/content-changes";
import { reviseText } from "../../notes/note-text";
import { inTurn } from "../../notes/turns";
import { takeSnapshot } from "../../recovery/snapshots";
import { followMoves } from "../../study/moves";
import { exists } from "../../study/real-places";
import { editHookRegistry } from "./edit-hooks";
import type { EditHookContext, ToolContext } from "./registry";
import {
  diskFailure,
  readNoteFile,
  relativeToStudy,
  requireMdPathLenient,
  resolveStudyPath,
} from "./study-paths";

/** A note that a tool is to write, its path tested. */
export interface NamedNote {
  context: ToolContext;
  /** As the model gave it. */
  path: string;
  absolutePath: string;
  /** The tool's word for what it does, such as "Edit". */
  prefix: string;
}

export async function findNote(
  context: ToolContext,
  path: string,
  prefix: string,
  label?: string,
): Promise<NamedNote> {
  const absolutePath = await resolveStudyPath(context, path, prefix, label);
  requireMdPathLenient(path, prefix, label);
  return { context, path, absolutePath, prefix };
}

interface ChangeOptions {
  /** Of a call whose hooks see the text before and after it is written. */
  hookContext?: EditHookContext;
  /** What is said to have failed when the disk refuses. */
  doing?: string;
}

/**
 * The one way in which a tool changes a note: `revise` makes the new text of the old one, or `null` to
 * leave the note alone. It all happens in the note's turn, so `revise` and the hooks must not wait for
 * one. The old text can be had back from the note's snapshots.
 */
export async function changeNote(
  note: NamedNote,
  revise: (text: string) => string | null | Promise<string | null>,
  { hookContext, doing = "writing" }: ChangeOptions = {},
): Promise<void> {
  const { context, path, prefix } = note;
  const absolutePath = await followNote(note);
  const isChanged = await inTurn(absolutePath, async () => {
    for (;;) {
      const before = await readNoteFile(absolutePath, path, prefix);
      const revised = await revise(before);
      if (revised === null) return false;
      const text = hookContext ? await runPreWriteHooks(revised, hookContext) : revised;
      let isWritten = false;
      try {
        await takeSnapshot(context.studyRoot, relativeToStudy(context, absolutePath), before);
        await reviseText(absolutePath, (now) => {
          isWritten = now === before; // else another program has written meanwhile
          return isWritten ? text : null;
        });
      } catch (error) {
        throw diskFailure(doing, path, prefix, error);
      }
      if (!isWritten) continue;
      if (hookContext) await runPostWriteHooks(text, hookContext);
      return true;
    }
  });
  if (isChanged) broadcastFileContentChanged(absolutePath);
}

/** Where a note is that the person has renamed while the model was still writing for it. */
async function followNote({ context, absolutePath, prefix }: NamedNote): Promise<string> {
  if (await inTurn(absolutePath, () => exists(absolutePath))) return absolutePath;
  return resolveStudyPath(context, relativeToStudy(context, followMoves(absolutePath)), prefix);
}

async function runPreWriteHooks(text: string, context: EditHookContext): Promise<string> {
  let newText = text;
  for (const hook of editHookRegistry.get("preWrite")) {
    newText = (await hook(newText, context)) ?? newText;
  }
  return newText;
}

async function runPostWriteHooks(text: string, context: EditHookContext): Promise<void> {
  for (const hook of editHookRegistry.get("postWrite")) await hook(text, context);
}
