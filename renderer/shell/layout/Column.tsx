import type { ReactNode } from "react";
import styles from "./Column.module.css";

interface ColumnProps {
  side: "left" | "right";
  /** Its name for screen readers. */
  label: string;
  isOpen: boolean;
  /** In px, while it is open. */
  width: number;
  children: ReactNode;
}

/**
 * One of the two columns beside the panes. It opens like a curtain: its content always stands at its
 * full width, so no line wraps anew, and is out of reach while the column is closed.
 */
export function Column({ side, label, isOpen, width, children }: ColumnProps) {
  return (
    <aside
      className={styles.column}
      aria-label={label}
      data-side={side}
      style={{ width: isOpen ? width : 0 }}
      inert={!isOpen}
    >
      <div className={styles.content} style={{ width }}>
        {children}
      </div>
    </aside>
  );
}
