import type { Api } from "../../shared/bridge-contract";
import { withLineEndsOf, withPlainLineEnds } from "../../shared/line-ends";
import { appendWithSeparator } from "../../shared/markdown-text";
import type { TabPath } from "../../shared/workspace";
import type { OpenNote } from "../notes/open-note";
import type { OpenNotes } from "../notes/open-notes";

interface AppendDeps {
  notes: Pick<OpenNotes, "find" | "scheduleSave" | "flushSave">;
  files: Pick<Api["study"], "readFile" | "writeFile">;
  /** Runs after a note was written that isn't open. */
  onWritten: (path: TabPath) => void;
}

/**
 * What adds a text to the end of a note. An open one changes as it reads that moment, with whatever
 * is being typed in it. Fails when the note can't be saved.
 */
export function createNoteAppender({ notes, files, onWritten }: AppendDeps) {
  async function appendToOpenNote(note: OpenNote, addition: string): Promise<void> {
    if (note.isClosed) throw new Error("The note is no longer there.");
    notes.scheduleSave(note.path, appendWithSeparator(note.text.toString(), addition));
    await notes.flushSave();
    const problem = note.isDirty ? note.problem.getState() : null;
    if (problem) {
      throw new Error(problem.kind === "gone" ? "The note’s file has gone." : problem.reason);
    }
  }

  async function appendToNote(path: TabPath, addition: string): Promise<void> {
    const note = notes.find(path);
    if (note) return appendToOpenNote(note, addition);
    for (;;) {
      const found = await files.readFile(path);
      const text = appendWithSeparator(withPlainLineEnds(found), addition);
      // Refused when another program has written meanwhile: then its words come first.
      const refusal = await files.writeFile(path, withLineEndsOf(found, text), { texts: [found] });
      if (!refusal) return onWritten(path);
    }
  }

  return { appendToOpenNote, appendToNote };
}
