import { basename } from "../../../shared/paths";
import { EmptyAction } from "./EmptyPane";
import styles from "./FolderPane.module.css";

interface FolderPaneProps {
  folderPath: string;
  onCreateNote: () => void;
  onOpenBible?: () => void;
}

/** A folder of which nothing is open yet. */
export function FolderPane({ folderPath, onCreateNote, onOpenBible }: FolderPaneProps) {
  const name = basename(folderPath);
  const isRoot = /^[\\/]*$/.test(name);
  return (
    <div className={styles.pane}>
      <div className={styles.content}>
        <p className="qm-label">Folder</p>
        <h1 className={styles.name}>{isRoot ? "Folder" : name}</h1>
        <p className={styles.hint}>Nothing is open from this folder yet. Start here:</p>
        <EmptyAction label="Create a new note in this folder" onClick={onCreateNote} />
        {onOpenBible && <EmptyAction label="Reference a Bible verse" onClick={onOpenBible} />}
      </div>
    </div>
  );
}
