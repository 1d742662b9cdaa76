import styles from "./CloseButton.module.css";

interface CloseButtonProps {
  /** "Close settings" */
  label: string;
  onClose: () => void;
  tip?: string;
}

/** The round button in a large dialog's corner, on paper or not. */
export function CloseButton({ label, onClose, tip }: CloseButtonProps) {
  return (
    <button
      type="button"
      className={styles.button}
      title={tip}
      aria-label={label}
      onClick={onClose}
    >
      <svg aria-hidden="true" width="12" height="12" viewBox="0 0 12 12" stroke="currentColor">
        <path d="M1.5 1.5l9 9m0-9l-9 9" strokeWidth="1.4" strokeLinecap="round" />
      </svg>
    </button>
  );
}
