import type { OpenNote } from "../notes/open-note";
import { useStore } from "../stores/store";
import styles from "./SaveProblemBar.module.css";

export interface SaveProblemActions {
  /** Writes the note once more; a file that has gone is made anew. */
  onSaveAgain: (note: OpenNote) => void;
  onSaveCopy: (note: OpenNote) => void;
  onCloseWithoutSaving: (note: OpenNote) => void;
}

interface SaveProblemBarProps {
  note: OpenNote;
  actions: SaveProblemActions;
}

/** Stands above the text of a note that can't be written, and says why. Otherwise it isn't there. */
export function SaveProblemBar({ note, actions }: SaveProblemBarProps) {
  const problem = useStore(note.problem);
  if (!problem) return null;
  const isGone = problem.kind === "gone";
  return (
    <div className={styles.bar} role="alert">
      <p className={styles.message}>
        <strong>{isGone ? "This note’s file has gone." : "This note can’t be saved."}</strong>{" "}
        {isGone ? "Another program has moved or deleted it." : problem.reason}
      </p>
      <div className={styles.actions}>
        <button type="button" className="qm-button" onClick={() => actions.onSaveAgain(note)}>
          {isGone ? "Save it again" : "Try again"}
        </button>
        <button type="button" className="qm-button" onClick={() => actions.onSaveCopy(note)}>
          Save a copy…
        </button>
        <button
          type="button"
          className="qm-button"
          onClick={() => actions.onCloseWithoutSaving(note)}
        >
          Close without saving
        </button>
      </div>
    </div>
  );
}
