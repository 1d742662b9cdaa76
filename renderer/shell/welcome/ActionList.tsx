import type { ReactNode, Ref } from "react";
import { Sign } from "../../ui/Sign";
import styles from "./ActionList.module.css";

export function ActionList({ children }: { children: ReactNode }) {
  return (
    <nav className={styles.list} aria-label="Start">
      {children}
    </nav>
  );
}

interface ActionEntryProps {
  /** Roman. */
  number: string;
  title: string;
  suffix?: string;
  hint: string;
  /** What it starts is under way. */
  isBusy?: boolean;
  ref?: Ref<HTMLButtonElement>;
  /** Left out by an entry that can't be used yet. */
  onClick?: () => void;
}

export function ActionEntry({
  number,
  title,
  suffix,
  hint,
  isBusy,
  ref,
  onClick,
}: ActionEntryProps) {
  return (
    <button
      type="button"
      ref={ref}
      className={styles.entry}
      disabled={isBusy || !onClick}
      onClick={onClick}
    >
      <span className={styles.number}>{number}.</span>
      <span className={styles.title}>
        {title} {suffix && <small>{suffix}</small>}
      </span>
      <span className={styles.hint}>{hint}</span>
      <Sign kind="→" className={styles.arrow} isPulsing={isBusy} />
    </button>
  );
}
