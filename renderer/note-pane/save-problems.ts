import type { Api } from "../../shared/bridge-contract";
import { basename, isCanvasName, stripDisplayExt } from "../../shared/paths";
import type { FileOwner } from "../open-files/file-owner";
import type { OpenFile } from "../open-files/open-file";
import { dismissToast, pushToast, tryWithToast } from "../ui/toasts";
import { walkGroups } from "../workspace/tree";
import type { Workspace } from "../workspace/workspace";
import type { SaveProblemActions } from "./SaveProblemBar";

/** What a person can do for a note or canvas that can't be written. */
export function createSaveProblemActions<File extends OpenFile>(
  backEnd: Pick<Api["study"], "saveBytesDialog">,
  owner: FileOwner<File>,
  isStudyGone: () => Promise<boolean>,
): SaveProblemActions<File> {
  return {
    isStudyGone,
    onSaveAgain: owner.saveAgain,
    onSaveCopy: (file) =>
      void tryWithToast(async () => {
        const bytes = new TextEncoder().encode(file.fileText);
        const path = await backEnd.saveBytesDialog({
          bytes,
          defaultFileName: basename(file.path),
          title: "Save a copy",
        });
        if (path) pushToast({ kind: "success", message: `Saved a copy as “${basename(path)}”.` });
      }),
    onCloseWithoutSaving: owner.closeWithoutSaving,
  };
}

/**
 * Tells of notes or canvases that aren't saved while no pane shows them: one toast that stays as long
 * as they do. Returns the way to end it.
 */
export function followHiddenProblems<File extends OpenFile>(
  owner: FileOwner<File>,
  workspace: Workspace,
): () => void {
  let shown: { id: string; message: string } | null = null;

  function update(): void {
    const activeTabs = walkGroups(workspace.getState().root).map(({ activeTab }) => activeTab);
    const hidden = owner.unwritable
      .getState()
      .filter(({ path, isDirty }) => isDirty && !activeTabs.includes(path));
    const [file] = hidden;
    const message = file ? describe(file, hidden.length) : null;
    if (message === (shown?.message ?? null)) return;
    if (shown) dismissToast(shown.id);
    shown =
      message && file ? { message, id: pushLastingToast(message, () => owner.show(file)) } : null;
  }

  const endings = [owner.unwritable.subscribe(update), workspace.subscribe(update)];
  return () => {
    for (const end of endings) end();
  };
}

function describe({ path, problem: { getState } }: OpenFile, count: number): string {
  const kind = isCanvasName(path) ? "canvases" : "notes";
  const name = count > 1 ? `${count} ${kind}` : `“${stripDisplayExt(basename(path))}”`;
  const problem = getState();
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
