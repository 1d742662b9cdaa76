import type { Api } from "../../../shared/bridge-contract";
import { buildIndex, flattenStudyFiles, resolveLink } from "../../../shared/links/note-index";
import { dirname, isMarkdownName, isWithin, joinPath } from "../../../shared/paths";
import { safeRelativePath } from "../../../shared/safe-relative-path";
import type { AppSettings, FileLocation } from "../../../shared/settings";
import type { StudyTreeNode } from "../../../shared/study";
import type { TabPath } from "../../../shared/workspace";
import type { OpenNotes } from "../../notes/open-notes";
import { errorText } from "../../ui/error-text";
import { pushToast } from "../../ui/toasts";

export interface NewNotesDeps {
  backEnd: Pick<Api["study"], "createNote" | "createNoteSeeded" | "readFile">;
  notes: Pick<OpenNotes, "flushSaveIfPathMatches">;
  loadSettings(): Promise<Pick<AppSettings, "newNoteLocation" | "defaultNoteTemplate">>;
}

/**
 * Makes a note where the person wants new ones, with the text that they begin with. `shownPath` is
 * what stands in the pane in which it was asked for. With a name the note gets that, or one close to
 * it.
 */
export async function createUsualNote(
  { backEnd, notes, loadSettings }: NewNotesDeps,
  study: StudyTreeNode,
  shownPath: TabPath | null,
  name?: string,
): Promise<string> {
  const { newNoteLocation, defaultNoteTemplate } = await loadSettings();
  const folder = chooseFolder(newNoteLocation, study.path, shownPath);
  const text = await readTemplate();
  return name === undefined
    ? backEnd.createNote(folder, text)
    : backEnd.createNoteSeeded(folder, name, text);

  async function readTemplate(): Promise<string> {
    const name = defaultNoteTemplate.trim();
    if (name === "") return "";
    try {
      const index = buildIndex(study.path, flattenStudyFiles(study));
      const template = resolveLink(name, study.path, index);
      if (!template) throw new Error("there is no such note in this study");
      await notes.flushSaveIfPathMatches(template.path);
      return await backEnd.readFile(template.path);
    } catch (error) {
      const message = `The new note is empty, as its template “${name}” can’t be used: ${errorText(error)}`;
      pushToast({ kind: "warning", message });
      return "";
    }
  }
}

/** The folder for a new file of the study. It may still have to be made. */
export function chooseFolder(
  { mode, path }: FileLocation,
  studyPath: string,
  shownPath: TabPath | null,
): string {
  if (mode === "current-folder" && shownPath !== null) {
    if (isMarkdownName(shownPath) && isWithin(studyPath, shownPath)) return dirname(shownPath);
  }
  const folder = mode === "specified" ? safeRelativePath(path.trim()) : null;
  const isShown = folder !== null && !/(^|\/)\./.test(folder); // no list has what a hidden one holds
  return isShown ? joinPath(studyPath, folder) : studyPath;
}
