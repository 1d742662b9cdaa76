import type { TabPath } from "../../../shared/workspace";
import type { OpenCanvases } from "../../canvas/open-canvases";
import type { OpenNotes } from "../../notes/open-notes";

/**
 * The open notes and canvases behind one face: whoever closes tabs, renames files or hears of changes
 * asks here, and so forgets neither.
 */
export interface OpenFiles
  extends Pick<
    OpenNotes,
    | "loadFileContent"
    | "openWhenSaved"
    | "flushSave"
    | "flushSaveIfPathMatches"
    | "finish"
    | "renameFile"
    | "deleteFile"
    | "changeFiles"
    | "fileMoved"
    | "fileChanged"
    | "treeChanged"
    | "isRenaming"
    | "sayLastWords"
    | "hasUnwritable"
  > {
  /** Its path follows when it is renamed. */
  find: (path: TabPath) => { readonly path: TabPath } | null;
}

export function joinOpenFiles(notes: OpenNotes, canvases: OpenCanvases): OpenFiles {
  return {
    // A canvas is read by the pane that shows it. Files are moved between the saves of both.
    loadFileContent: notes.loadFileContent,
    openWhenSaved: notes.openWhenSaved,
    renameFile: notes.renameFile,
    deleteFile(path) {
      canvases.saveWithin(path);
      return notes.deleteFile(path);
    },
    changeFiles: notes.changeFiles,
    find: (path) => notes.find(path) ?? canvases.find(path),
    async flushSave() {
      await Promise.all([notes.flushSave(), canvases.flushSave()]);
    },
    async flushSaveIfPathMatches(path) {
      await notes.flushSaveIfPathMatches(path);
      await canvases.flushSaveIfPathMatches(path);
    },
    async finish(paths) {
      do {
        if (!(await canvases.finish(paths)) || !(await notes.finish(paths))) return false;
      } while (!paths && canvases.hasUnsaved); // drawn while the notes were written
      return true;
    },
    fileMoved(oldPath, newPath) {
      canvases.expectMove(oldPath);
      return notes.fileMoved(oldPath, newPath);
    },
    fileChanged(path) {
      notes.fileChanged(path);
      canvases.fileChanged(path);
    },
    treeChanged() {
      notes.treeChanged();
      canvases.treeChanged();
    },
    isRenaming: notes.isRenaming,
    sayLastWords() {
      notes.sayLastWords();
      canvases.sayLastWords();
    },
    hasUnwritable: () => notes.hasUnwritable() || canvases.hasUnwritable(),
  };
}
