import type { Api } from "../../../shared/bridge-contract";
import { flattenStudyFiles } from "../../../shared/links/note-index";
import type { Dialogs } from "../../dialogs/dialogs";
import type { NoteActions } from "../../editor/note-actions";
import type { NoteViews } from "../../note-pane/note-views";
import type { OpenNotes } from "../../notes/open-notes";
import { pushToast } from "../../ui/toasts";
import type { Workspace } from "../../workspace/workspace";
import { createComposer } from "../actions/composer";
import type { Study } from "../study/study";
import type { StudyNotes } from "../study/study-notes";

interface ComposerServices {
  backEnd: Pick<Api["study"], "readFile" | "writeFile" | "createNoteAtPath">;
  workspace: Workspace;
  study: Pick<Study, "getState" | "refreshTree">;
  studyNotes: Pick<StudyNotes, "noteSaved">;
  notes: Pick<OpenNotes, "find" | "scheduleSave">;
  openFile: (path: string) => Promise<void>;
  views: Pick<NoteViews, "editorOf">;
  dialogs: Pick<Dialogs, "name" | "note">;
}

/** The composer over the window's focused pane and its open study. */
export function createNoteComposer(services: ComposerServices) {
  const { backEnd, workspace, study, studyNotes, notes, views, dialogs } = services;
  const composer = createComposer(() => {
    const { root } = study.getState();
    return {
      editor: views.editorOf(workspace.getState().activeGroupId),
      activePath: workspace.focusedNote(),
      studyRoot: root?.path ?? null,
      files: root ? flattenStudyFiles(root) : [],
      promptName: (placeholder) =>
        dialogs.name.ask({ title: "Name the new note", placeholder, submitLabel: "Create note" }),
      pickFile: () => dialogs.note.ask({ except: workspace.focusedNote() }),
      readFile: async (path) => notes.find(path)?.text.toString() ?? backEnd.readFile(path),
      async writeFile(path, text) {
        await backEnd.writeFile(path, text);
        studyNotes.noteSaved(path, text); // what the window writes itself is announced to the others
      },
      async createNoteAtPath(path) {
        const created = await backEnd.createNoteAtPath(path);
        await study.refreshTree();
        return created;
      },
      openFile: (path) => void services.openFile(path),
      applyEditorChange(path, change) {
        const note = notes.find(path);
        if (!note) throw new Error("The note has been closed.");
        notes.scheduleSave(path, change(note.text.toString()));
      },
      notify: (message, kind) => pushToast({ kind, message }),
    };
  });
  /** For menu and toolbar of the focused editor. */
  const noteActions: NoteActions = {
    onMoveSelectionToNewNote: () => void composer.handleMoveSelectionToNewNote(),
    onInsertAnotherNoteHere: () => void composer.handleInsertAnotherNoteHere(),
    onLinkSelectionToNote: () => void composer.handleLinkSelectionToNote(),
  };
  return { ...composer, noteActions };
}
