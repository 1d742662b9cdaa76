import styles from "./EmptyPane.module.css";

interface EmptyPaneProps {
  onCreateNote: () => void;
  onCreateTopic?: () => void;
  onOpenBible?: () => void;
  /** Centres the actions in the window, not in the pane, so that no column moves them. */
  anchorToViewport?: boolean;
}

/** What a pane without tabs offers. */
export function EmptyPane({
  onCreateNote,
  onCreateTopic,
  onOpenBible,
  anchorToViewport,
}: EmptyPaneProps) {
  return (
    <div className={styles.pane} data-anchored={anchorToViewport || undefined}>
      <div className={styles.actions}>
        {onCreateTopic && <EmptyAction label="Create a new topic" onClick={onCreateTopic} />}
        <EmptyAction label="Create a new note" onClick={onCreateNote} />
        {onOpenBible && <EmptyAction label="Reference a Bible verse" onClick={onOpenBible} />}
      </div>
    </div>
  );
}

interface EmptyActionProps {
  label: string;
  onClick: () => void;
}

export function EmptyAction({ label, onClick }: EmptyActionProps) {
  return (
    <button type="button" className={styles.action} onClick={onClick}>
      {label}
    </button>
  );
}
