import { IconButton } from "../../ui/icons";
import styles from "./ClosePaneButton.module.css";
import type { PaneActions } from "./pane-actions";

interface ClosePaneButtonProps {
  groupId: string;
  actions: PaneActions;
}

/** Closes its own pane, focused or not. */
export function ClosePaneButton({ groupId, actions }: ClosePaneButtonProps) {
  return (
    <IconButton
      className={`qm-icon-button ${styles.button}`}
      title="Close pane"
      aria-label="Close pane"
      onClick={(event) => {
        event.stopPropagation();
        actions.onCloseGroup(groupId);
      }}
    >
      ×
    </IconButton>
  );
}
