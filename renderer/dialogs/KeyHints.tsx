import styles from "./KeyHints.module.css";

/** Tells below a picker's list which keys go through it, pick and close it. */
export function KeyHints({ picking }: { picking: string }) {
  return (
    <span className={styles.hints}>
      <kbd>↑↓</kbd> navigate <i>·</i> <kbd>↵</kbd> {picking} <i>·</i> <kbd>esc</kbd> cancel
    </span>
  );
}
