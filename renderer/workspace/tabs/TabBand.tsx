import type { ReactNode } from "react";
import styles from "./TabBand.module.css";

/**
 * The ground on which large strips stand, 44 px high, with the line that the active tab interrupts.
 * Empty, it lies under the window's header, where a single pane has its strip.
 */
export function TabBand({ children }: { children?: ReactNode }) {
  return <div className={styles.band}>{children}</div>;
}
