import type { Api } from "../../../shared/bridge-contract";
import { isMarkdownName, joinPath } from "../../../shared/paths";
import type { NoteViews } from "../../note-pane/note-views";
import { canNameNote } from "../../notes/note-names";
import { tryWithToast } from "../../ui/toasts";
import type { Study } from "../study/study";
import type { Opening } from "./opening";

interface FilesDeps {
  backEnd: Pick<Api["study"], "createNote" | "createNoteSeeded" | "createNoteAtPath">;
  study: Pick<Study, "getState" | "refreshTree">;
  opening: Pick<Opening, "handleOpenFile">;
  views: Pick<NoteViews, "requestTitleFocus" | "startWriting">;
}

/** What makes files in the open study. A failure is shown in a toast. */
export function createFiles({ backEnd, study, opening, views }: FilesDeps) {
  /** Resolves with the new note's path; `null` when another study has been opened meanwhile. */
  async function openNewNote(
    create: () => Promise<string>,
    groupId?: string,
  ): Promise<string | null> {
    const studyPath = study.getState().root?.path;
    const path = await create();
    await study.refreshTree();
    if (study.getState().root?.path !== studyPath) return null; // it isn't wanted there
    await opening.handleOpenFile(path, groupId);
    return path;
  }

  /** The same, and has the note's title ready to be typed over. */
  async function openNoteToName(create: () => Promise<string>, groupId?: string): Promise<void> {
    const path = await openNewNote(create, groupId);
    if (path !== null) views.requestTitleFocus(path);
  }

  return {
    /** Makes a note at the study's root and opens it in the given group, else in the focused one. */
    async handleCreateNote(groupId?: string): Promise<void> {
      const { root } = study.getState();
      if (!root) return;
      await tryWithToast(() => openNoteToName(() => backEnd.createNote(root.path), groupId));
    },

    /** Makes a note with that name, or one close to it, at the study's root. */
    async handleCreateNamedNote(name: string): Promise<void> {
      const { root } = study.getState();
      if (!root) return;
      await tryWithToast(() => openNoteToName(() => backEnd.createNoteSeeded(root.path, name, "")));
    },

    /** Makes the note that a link in the study leads to, and opens it. */
    async handleCreateNoteFromLink(link: string): Promise<void> {
      const { root } = study.getState();
      const target = link.trim();
      if (!root || !canNameNote(target)) return;
      const name = isMarkdownName(target) ? target : `${target}.md`;
      await tryWithToast(
        async () => {
          const path = await openNewNote(() => backEnd.createNoteAtPath(joinPath(root.path, name)));
          if (path !== null) views.startWriting(path);
        },
        { context: "App.create-note-from-link" },
      );
    },

    /** Makes a note in a folder and opens it in the focused group. */
    async handleCtxNewNoteInFolder(folderPath: string): Promise<void> {
      await tryWithToast(() => openNoteToName(() => backEnd.createNote(folderPath)), {
        context: "App.ctx-new-note-in-folder",
      });
    },
  };
}
