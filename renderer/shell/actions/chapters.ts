import type { VerseRef } from "../../../shared/bible/records";
import type { TabPath } from "../../../shared/workspace";
import type { OpenNotes } from "../../notes/open-notes";
import {
  bibleChapterToPath,
  HEATMAP_TAB_PATH,
  isBiblePath,
  referenceToPath,
} from "../../workspace/tab-paths";
import { findGroup, walkGroups } from "../../workspace/tree";
import type { Workspace } from "../../workspace/workspace";
import type { Study } from "../study/study";
import { lastChapterKey } from "../study/study-items";

interface ChapterDeps {
  workspace: Workspace;
  notes: Pick<OpenNotes, "openWhenSaved">;
  study: Pick<Study, "getState">;
  storage: Pick<Storage, "getItem" | "setItem">;
}

/** What opens the Bible in tabs and panes. Without a group it is the focused one. */
export function createChapters({ workspace, notes, study, storage }: ChapterDeps) {
  const { dispatch, getState } = workspace;

  const open = (path: TabPath, groupId?: string): Promise<void> =>
    notes.openWhenSaved(path, () => dispatch({ type: "OPEN_TAB", path, groupId }));

  /** Where a study keeps the chapter that was read last. */
  function findLastChapterKey(): string | null {
    const { root } = study.getState();
    return root && lastChapterKey(root.path);
  }

  function readLastChapter(): { book: string; chapter: number } {
    const key = findLastChapterKey();
    try {
      const { book, chapter } = JSON.parse((key && storage.getItem(key)) || "{}");
      if (typeof book === "string" && typeof chapter === "number") return { book, chapter };
    } catch {
      // Whoever reads on starts anew.
    }
    return { book: "Genesis", chapter: 1 };
  }

  async function handleOpenChapter(book: string, chapter: number, groupId?: string) {
    await open(bibleChapterToPath(book, chapter), groupId);
    const key = findLastChapterKey();
    try {
      if (key) storage.setItem(key, JSON.stringify({ book, chapter }));
    } catch {
      // The chapter is open all the same.
    }
  }

  return {
    handleOpenChapter,

    /** Opens a verse or a range; a whole chapter where the reference names no verse. */
    handleOpenVerse: (ref: VerseRef, groupId?: string) => open(referenceToPath(ref), groupId),

    /** Opens the chapter that was read last, or the first of all. */
    async handleOpenBible(): Promise<void> {
      const { book, chapter } = readLastChapter();
      await handleOpenChapter(book, chapter);
    },

    /** Opens the map of all that the notes cite. */
    handleOpenHeatmap: () => open(HEATMAP_TAB_PATH),

    /** Shows what is read in the Bible, or was last, in a new pane to the right of the focused one. */
    async handleOpenReaderSideBySide(): Promise<void> {
      const { root, activeGroupId: groupId } = getState();
      const focused = findGroup(root, groupId);
      const shown = [focused, ...walkGroups(root)].map((group) => group?.activeTab);
      const last = readLastChapter();
      const path = shown.find(isBiblePath) ?? bibleChapterToPath(last.book, last.chapter);
      await notes.openWhenSaved(path, (newTabPath) =>
        dispatch({ type: "SPLIT_GROUP", groupId, direction: "horizontal", newTabPath }),
      );
    },
  };
}
