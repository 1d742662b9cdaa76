import { commandKeys } from "../ui/command-keys";
import type { ViewMode } from "./note-views";
import styles from "./ViewModeHint.module.css";

const VIEW_MODE_LABEL: Record<ViewMode, string> = {
  live: "Live",
  source: "Source",
  reading: "Reading",
};

/** Names the mode in a corner of the view, and the key that changes it. */
export function ViewModeHint({ mode }: { mode: ViewMode }) {
  return (
    <div className={styles.hint} aria-hidden="true">
      {VIEW_MODE_LABEL[mode]} · Press <kbd>{commandKeys("view:cycle-mode")}</kbd> to switch view
    </div>
  );
}
