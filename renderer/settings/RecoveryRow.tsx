import { useState } from "react";
import { isMarkdownName, relativePath } from "../../shared/paths";
import type { OpenNotes } from "../notes/open-notes";
import { RecoverySnapshotsPanel } from "../recovery/RecoverySnapshotsPanel";
import { usePartOf } from "../stores/store";
import { findGroup } from "../workspace/tree";
import type { Workspace } from "../workspace/workspace";
import { Row } from "./controls";
import styles from "./controls.module.css";

export interface RecoveryInputs {
  workspace: Pick<Workspace, "arrangement">;
  notes: Pick<OpenNotes, "flushSave">;
  /** The open study's folder. */
  studyPath: string;
}

/** Opens the recovery browser above the settings. Without a study there is nothing to browse. */
export function RecoveryRow({ inputs }: { inputs: RecoveryInputs | undefined }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Row
        label="Recover snapshots"
        description="Browse and restore automatic snapshots of your notes. Snapshots are taken every 5 minutes per file and kept for 7 days, per device."
      >
        <button
          type="button"
          className={styles.button}
          disabled={!inputs}
          title={inputs ? "Open recovery panel" : "Open a study to browse snapshots"}
          onClick={() => setIsOpen(true)}
        >
          Open recovery panel…
        </button>
      </Row>
      {inputs && isOpen && <RecoveryLayer {...inputs} onClose={() => setIsOpen(false)} />}
    </>
  );
}

interface RecoveryLayerProps extends RecoveryInputs {
  onClose: () => void;
}

function RecoveryLayer({ workspace, notes, studyPath, onClose }: RecoveryLayerProps) {
  const activePath = usePartOf(
    workspace.arrangement,
    ({ root, activeGroupId }) => findGroup(root, activeGroupId)?.activeTab ?? "",
  );
  return (
    <RecoverySnapshotsPanel
      open
      onClose={onClose}
      vaultRoot={studyPath}
      currentFilePath={isMarkdownName(activePath) ? relativePath(studyPath, activePath) : null}
      onFlushSave={notes.flushSave}
    />
  );
}
