import type { ReactNode } from "react";
import { Modal } from "../dialogs/Modal";
import styles from "./PresentFrame.module.css";

interface PresentFrameProps {
  /** Above the heading, and the dialog's name for screen readers. */
  caption: string;
  heading: string;
  size: "narrow" | "wide";
  onCancel: () => void;
  onKeyDown?: (event: KeyboardEvent) => void;
  children: ReactNode;
}

/** The frame of the dialogs that ask what is to be presented. */
export function PresentFrame({
  caption,
  heading,
  size,
  onCancel,
  onKeyDown,
  children,
}: PresentFrameProps) {
  return (
    <Modal open rises onClose={onCancel} ariaLabel={caption} topPad="10vh" onKeyDown={onKeyDown}>
      <header className={styles.header} data-size={size}>
        <p className={styles.caption}>{caption}</p>
        <h2>{heading}</h2>
      </header>
      {children}
    </Modal>
  );
}
