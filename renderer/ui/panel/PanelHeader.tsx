import type { ReactNode } from "react";
import styles from "./PanelHeader.module.css";

interface PanelHeaderProps {
  label: string;
  children?: ReactNode;
}

/** A panel's name, with its buttons at the right. */
export function PanelHeader({ label, children }: PanelHeaderProps) {
  return (
    <header className={styles.header}>
      <h2 className="qm-label qm-one-line">{label}</h2>
      {children && <div className={styles.actions}>{children}</div>}
    </header>
  );
}

interface PanelHeaderActionProps {
  /** The tooltip, and the name for screen readers unless they get their own. */
  title: string;
  ariaLabel?: string;
  onClick: () => void;
  /** An icon. */
  children: ReactNode;
}

export function PanelHeaderAction({ title, ariaLabel, onClick, children }: PanelHeaderActionProps) {
  return (
    <button
      type="button"
      className={`qm-icon-button ${styles.action}`}
      title={title}
      aria-label={ariaLabel ?? title}
      onClick={onClick}
    >
      {children}
    </button>
  );
}
