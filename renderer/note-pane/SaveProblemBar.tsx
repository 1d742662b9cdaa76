import { isCanvasName } from "../../shared/paths";
import type { OpenFile } from "../open-files/open-file";
import { useStore } from "../stores/store";
import styles from "./SaveProblemBar.module.css";

export interface SaveProblemActions<File extends OpenFile> {
  /** Writes the file once more; one that has gone is made anew. */
  onSaveAgain: (file: File) => void;
  onSaveCopy: (file: File) => void;
  onCloseWithoutSaving: (file: File) => void;
}

interface SaveProblemBarProps<File extends OpenFile> {
  file: File;
  actions: SaveProblemActions<File>;
}

/** Stands above a note or canvas that can't be written, and says why. Otherwise it isn't there. */
export function SaveProblemBar<File extends OpenFile>({
  file,
  actions,
}: SaveProblemBarProps<File>) {
  const problem = useStore(file.problem);
  if (!problem) return null;
  const kind = isCanvasName(file.path) ? "canvas" : "note";
  const isGone = problem.kind === "gone";
  return (
    <div className={styles.bar} role="alert">
      <p className={styles.message}>
        <strong>{isGone ? `This ${kind}’s file has gone.` : `This ${kind} can’t be saved.`}</strong>{" "}
        {isGone ? "It was moved or deleted outside this window." : problem.reason}
      </p>
      <div className={styles.actions}>
        <button type="button" className="qm-button" onClick={() => actions.onSaveAgain(file)}>
          {isGone ? "Save it again" : "Try again"}
        </button>
        <button type="button" className="qm-button" onClick={() => actions.onSaveCopy(file)}>
          Save a copy…
        </button>
        <button
          type="button"
          className="qm-button"
          onClick={() => actions.onCloseWithoutSaving(file)}
        >
          Close without saving
        </button>
      </div>
    </div>
  );
}
