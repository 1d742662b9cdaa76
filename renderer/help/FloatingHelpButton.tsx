import { HelpIcon } from "../ui/icons";
import styles from "./FloatingHelpButton.module.css";

/** Opens the help dialog, from the lower right corner of a study's window. */
export function FloatingHelpButton({ onClick }: { onClick: () => void }) {
  return (
    <button
      type="button"
      className={styles.button}
      aria-label="Help & Guide"
      data-tour="help-button"
      onClick={onClick}
    >
      <span className={styles.gloss} />
      <span className={styles.label} role="tooltip">
        Help & Guide
      </span>
      <HelpIcon size={22} />
    </button>
  );
}
