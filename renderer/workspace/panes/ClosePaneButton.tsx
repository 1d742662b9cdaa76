import { IconButton } from "../../ui/icons";
import styles from "./ClosePaneButton.module.css";
import type { PaneInputs } from "./pane-inputs";

interface ClosePaneButtonProps {
  groupId: string;
  inputs: PaneInputs;
}

/** Closes its own pane, focused or not. So a press on it does not focus the pane first. */
export function ClosePaneButton({ groupId, inputs }: ClosePaneButtonProps) {
  return (
    <IconButton
      className={`qm-icon-button ${styles.button}`}
      title="Close pane"
      aria-label="Close pane"
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        event.stopPropagation();
        inputs.onCloseGroup(groupId);
      }}
    >
      ×
    </IconButton>
  );
}
