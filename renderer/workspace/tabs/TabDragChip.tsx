import styles from "./TabDragChip.module.css";

/** What follows the pointer while a tab is dragged. */
export function TabDragChip({ label }: { label: string }) {
  return <div className={styles.chip}>{label}</div>;
}
