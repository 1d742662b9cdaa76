import { type FormEvent, useState } from "react";
import { Modal } from "./Modal";
import styles from "./NamePromptModal.module.css";

const MODAL_WIDTH = 460;

interface NamePromptModalProps {
  open: boolean;
  title: string;
  placeholder?: string;
  /** What the field holds each time the dialog opens. */
  initialValue?: string;
  submitLabel?: string;
  /** Gets the name without the blanks around it; it is never empty. */
  onSubmit: (name: string) => void;
  onCancel: () => void;
}

/** Asks for a name. */
export function NamePromptModal({ open, ...props }: NamePromptModalProps) {
  const { title, initialValue, onCancel } = props;
  return (
    // Another question that takes its place starts anew.
    <Modal key={`${title}\n${initialValue}`} open={open} onClose={onCancel} ariaLabel={title}>
      <NameForm {...props} />
    </Modal>
  );
}

function NameForm({
  title,
  placeholder,
  initialValue = "",
  submitLabel = "Create",
  onSubmit,
  onCancel,
}: Omit<NamePromptModalProps, "open">) {
  const [text, setText] = useState(initialValue);
  const name = text.trim();

  function submit(event: FormEvent) {
    event.preventDefault();
    if (name !== "") onSubmit(name);
  }

  return (
    <form className={styles.form} style={{ width: MODAL_WIDTH }} onSubmit={submit}>
      <h2 className={styles.title}>{title}</h2>
      <input
        className={styles.field}
        aria-label={title}
        placeholder={placeholder}
        value={text}
        onChange={(event) => setText(event.target.value)}
        data-autofocus
        spellCheck={false}
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="off"
      />
      <footer className={styles.buttons}>
        <button type="button" className="qm-button" onClick={onCancel}>
          Cancel
        </button>
        <button type="submit" className="qm-button qm-button-primary" disabled={name === ""}>
          {submitLabel}
        </button>
      </footer>
    </form>
  );
}
