import { inSystemWords } from "../ui/platform";
import styles from "./ConfirmModal.module.css";
import { Modal } from "./Modal";

interface ConfirmModalProps {
  open: boolean;
  question: string;
  /** What the button says that does it. It has the focus. */
  agreeLabel: string;
  onAgree: () => void;
  onCancel: () => void;
}

/** Asks before something is done. */
export function ConfirmModal({ open, question, agreeLabel, onAgree, onCancel }: ConfirmModalProps) {
  const text = inSystemWords(question);
  return (
    <Modal open={open} onClose={onCancel} ariaLabel={text}>
      <div className={styles.content}>
        <p className={styles.question}>{text}</p>
        <footer className={styles.buttons}>
          <button type="button" className="qm-button" onClick={onCancel}>
            Cancel
          </button>
          <button
            type="button"
            className="qm-button qm-button-primary"
            data-autofocus
            onClick={onAgree}
          >
            {agreeLabel}
          </button>
        </footer>
      </div>
    </Modal>
  );
}
