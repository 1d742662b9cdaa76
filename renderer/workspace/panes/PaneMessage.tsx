import type { ReactNode } from "react";
import styles from "./PaneMessage.module.css";

/** What a pane says when it can't show its tab. */
export function PaneMessage({ children }: { children: ReactNode }) {
  return (
    <div className={styles.pane}>
      <p className={styles.message}>{children}</p>
    </div>
  );
}
