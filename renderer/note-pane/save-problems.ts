import type { Api } from "../../shared/bridge-contract";
import { basename, noteName } from "../../shared/paths";
import type { OpenNote } from "../notes/open-note";
import type { OpenNotes } from "../notes/open-notes";
import { dismissToast, pushToast, tryWithToast } from "../ui/toasts";
import { walkGroups } from "../workspace/tree";
import type { Workspace } from "../workspace/workspace";
import type { SaveProblemActions } from "./SaveProblemBar";

/** What a person can do for a note that can't be written. */
export function createSaveProblemActions(
  backEnd: Pick<Api["study"], "saveBytesDialog">,
  notes: OpenNotes,
): SaveProblemActions {
  return {
    onSaveAgain: notes.saveAgain,
    onSaveCopy: (note) =>
      void tryWithToast(async () => {
        const bytes = new TextEncoder().encode(note.fileText);
        const path = await backEnd.saveBytesDialog({
          bytes,
          defaultFileName: basename(note.path),
          title: "Save a copy",
        });
        if (path) pushToast({ kind: "success", message: `Saved a copy as “${basename(path)}”.` });
      }),
    onCloseWithoutSaving: notes.closeWithoutSaving,
  };
}

/**
 * Tells of notes with unsaved words while no pane shows them: one toast that stays as long as they
 * do. Returns the way to end it.
 */
export function followHiddenProblems(notes: OpenNotes, workspace: Workspace): () => void {
  let shown: { id: string; message: string } | null = null;

  function update(): void {
    const activeTabs = walkGroups(workspace.getState().root).map(({ activeTab }) => activeTab);
    const hidden = notes.unwritable
      .getState()
      .filter(({ path, isDirty }) => isDirty && !activeTabs.includes(path));
    const [note] = hidden;
    const message = note ? describe(note, hidden.length) : null;
    if (message === (shown?.message ?? null)) return;
    if (shown) dismissToast(shown.id);
    shown =
      message && note ? { message, id: pushLastingToast(message, () => notes.show(note)) } : null;
  }

  const endings = [notes.unwritable.subscribe(update), workspace.subscribe(update)];
  return () => {
    for (const end of endings) end();
  };
}

function describe(note: OpenNote, count: number): string {
  const name = count > 1 ? `${count} notes` : `“${noteName(note.path)}”`;
  const problem = note.problem.getState();
  return `${name} can’t be saved: ${problem?.kind === "unsaved" ? problem.reason : "the file has gone"}`;
}

function pushLastingToast(message: string, onShow: () => void): string {
  return pushToast({
    kind: "error",
    message,
    timeoutMs: 0,
    actionLabel: "Show",
    onAction: onShow,
  });
}
