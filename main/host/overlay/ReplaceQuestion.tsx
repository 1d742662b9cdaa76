/*
 * Shows a modal question about one file name and answers through `onReplace` or `onKeep`.
 * Cancelling the dialog, as Escape does, counts as keeping the file.
 */
import { useLayoutEffect, useRef } from "react";
import styles from "./ReplaceQuestion.module.css";

interface ReplaceQuestionProps {
  name: string;
  onReplace: () => void;
  onKeep: () => void;
}

/** Asks before a file is lost. */
export function ReplaceQuestion({ name, onReplace, onKeep }: ReplaceQuestionProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  // `showModal` is what makes the rest of the document inert, which rendering with an `open`
  // attribute would not. As a layout effect it runs before the browser paints, and the cleanup
  // closes the dialog so that the effect can run again on the same element.
  useLayoutEffect(() => {
    const shown = dialog.current;
    shown?.showModal();
    return () => shown?.close();
  }, []);

  return (
    <dialog
      ref={dialog}
      className={styles.question}
      role="alertdialog"
      aria-labelledby="replace-question"
      onCancel={onKeep}
      onKeyDown={(event) => event.stopPropagation()} // Escape answers this question alone
    >
      <p id="replace-question">"{name}" is there already. Do you want to replace it?</p>
      <div className={styles.answers}>
        <button type="button" className="qm-button" onClick={onKeep}>
          Keep it
        </button>
        <button type="button" className="qm-button qm-button-primary" onClick={onReplace}>
          Replace
        </button>
      </div>
    </dialog>
  );
}
