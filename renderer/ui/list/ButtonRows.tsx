import {
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useLayoutEffect,
  useRef,
} from "react";
import styles from "./ButtonRows.module.css";

interface ButtonRowsProps {
  /** Holds buttons with the `tabIndex` -1, however deep. */
  children: ReactNode;
}

/**
 * Any number of buttons below each other as one stop of the Tab key: the arrow keys go from one to
 * the next.
 */
export function ButtonRows({ children }: ButtonRowsProps) {
  const container = useRef<HTMLDivElement>(null);
  const lastRow = useRef<HTMLElement>(null);
  /** Its place among them while the keyboard is in use, else -1. */
  const lastIndex = useRef(-1);

  function findRows(): HTMLElement[] {
    return Array.from(container.current?.querySelectorAll("button") ?? []);
  }

  // After every drawing: when the row that had the keyboard is gone, the next one takes it.
  useLayoutEffect(() => {
    if (lastIndex.current < 0 || lastRow.current?.isConnected) return;
    if (document.activeElement !== document.body) return;
    const rows = findRows();
    (rows[lastIndex.current] ?? rows.at(-1))?.focus();
  });

  function handleFocus({ target, relatedTarget, currentTarget }: FocusEvent<HTMLElement>): void {
    if (target !== currentTarget) {
      lastRow.current = target;
      lastIndex.current = target.matches(":focus-visible") ? findRows().indexOf(target) : -1;
      return;
    }
    // Who comes back from a row by Tab is on the way out, and a click means no row.
    if (currentTarget.contains(relatedTarget) || !target.matches(":focus-visible")) return;
    const rows = findRows();
    const isThere = lastRow.current && rows.includes(lastRow.current);
    const row = isThere ? lastRow.current : rows.find((row) => row.ariaCurrent);
    (row ?? rows[0])?.focus();
  }

  function handleKeyDown(event: KeyboardEvent): void {
    if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return;
    const rows = findRows();
    const current = rows.indexOf(lastRow.current as HTMLElement);
    const next = { ArrowDown: current + 1, ArrowUp: Math.max(current - 1, 0) }[event.key];
    if (next === undefined) return;
    event.preventDefault();
    rows[next]?.focus();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons are what can be used
    <div
      ref={container}
      className={styles.rows}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it hands the focus on to a row
      tabIndex={0}
      onFocus={handleFocus}
      onBlur={({ relatedTarget }) => {
        if (!relatedTarget) lastIndex.current = -1;
      }}
      onKeyDown={handleKeyDown}
    >
      {children}
    </div>
  );
}
