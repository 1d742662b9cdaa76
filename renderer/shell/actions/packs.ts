import type { Api } from "../../../shared/bridge-contract";
import type { InstalledPack } from "../../../shared/library";
import { flattenStudyFiles } from "../../../shared/links/note-index";
import { joinPath } from "../../../shared/paths";
import type { OpenNotes } from "../../notes/open-notes";
import { notePackChange } from "../../stores/pack-changes";
import type { Study } from "../study/study";

interface PackRemovalDeps {
  backEnd: { library: Pick<Api["library"], "uninstall">; study: Pick<Api["study"], "listFiles"> };
  notes: Pick<OpenNotes, "changeFiles" | "finish">;
  study: Pick<Study, "refreshTree">;
}

/**
 * Removes a pack. What is still being typed in its notes is saved first, so that it goes to the trash
 * with them, and their tabs close.
 */
export function createPackRemoval({ backEnd, notes, study }: PackRemovalDeps) {
  return async (pack: InstalledPack): Promise<void> => {
    const { id, studyRoot, targetFolder = "", extractedFiles = [] } = pack;
    if (studyRoot === undefined || extractedFiles.length === 0) {
      await backEnd.library.uninstall(id, studyRoot);
      return notePackChange(id);
    }

    const packNotes = new Set(extractedFiles.map((path) => joinPath(studyRoot, path)));
    // An unchanged file is deleted for good: words that can't be saved into it would go with it.
    if (!(await notes.finish([...packNotes]))) throw new Error("One of its notes can't be saved.");
    let failure: unknown = null;
    await notes.changeFiles(joinPath(studyRoot, targetFolder), async () => {
      await backEnd.library.uninstall(id, studyRoot).catch((error) => {
        failure = error; // some of the notes may have gone all the same
      });
      const left = flattenStudyFiles(await backEnd.study.listFiles(studyRoot));
      for (const { path } of left) packNotes.delete(path);
      return (tab) => (packNotes.has(tab) ? null : tab);
    });
    await study.refreshTree();
    if (failure !== null) throw failure;
    notePackChange(id);
  };
}
