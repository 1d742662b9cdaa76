import type { NavigateTarget } from "../../../shared/app";
import type { Api } from "../../../shared/bridge-contract";
import { isWithin } from "../../../shared/paths";
import type { OpenNotes } from "../../notes/open-notes";
import type { createChapters } from "../actions/chapters";
import type { Opening } from "../actions/opening";
import type { FileOrderKeeper } from "../study/file-order-keeper";
import type { Study } from "../study/study";

export interface NavigationDeps {
  backEnd: Pick<Api["study"], "onNavigate" | "onFileMoved">;
  study: Pick<Study, "getState" | "refreshTree">;
  notes: Pick<OpenNotes, "fileMoved">;
  fileOrder: Pick<FileOrderKeeper, "handleRename">;
  opening: Pick<Opening, "handleOpenFile">;
  chapters: Pick<ReturnType<typeof createChapters>, "handleOpenChapter" | "handleOpenVerse">;
  /** Opens a tab that the assistant has asked for, without hiding its answer. */
  openBesideAssistant(open: () => Promise<void>): Promise<void>;
  /** Makes a translation the one that the person reads. */
  chooseTranslation(id: string): void;
}

/**
 * Opens what the back end asks for, as a click does, and goes along when it moves a file. Returns the
 * way to end it.
 */
export function followNavigation(deps: NavigationDeps): () => void {
  const { backEnd, study, notes, fileOrder, opening, chapters } = deps;
  let lastMove: Promise<void> = Promise.resolve();

  async function open(target: NavigateTarget): Promise<void> {
    if (target.kind === "note") {
      await lastMove; // or the note would get a second tab
      const { root } = study.getState();
      // The person may have gone on to another study.
      if (root && isWithin(root.path, target.absolutePath)) {
        await opening.handleOpenFile(target.absolutePath);
      }
      return;
    }
    const { kind, book, chapter, translation } = target;
    if (translation) deps.chooseTranslation(translation);
    await deps.openBesideAssistant(() =>
      kind === "chapter"
        ? chapters.handleOpenChapter(book, chapter)
        : chapters.handleOpenVerse({ book, chapter, verse: target.verse }),
    );
  }

  const endings = [
    backEnd.onNavigate((target) => void open(target)),
    backEnd.onFileMoved((oldPath, newPath) => {
      lastMove = notes.fileMoved(oldPath, newPath);
      fileOrder.handleRename(oldPath, newPath);
      void study.refreshTree();
    }),
  ];
  return () => {
    for (const end of endings) end();
  };
}
