import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import type { FrontmatterValue } from "../../shared/front-matter";
import styles from "./Properties.module.css";
import { inferKind } from "./property-kinds";
import { LongValue, ValueEditor } from "./ValueEditor";

interface PropertyRowProps {
  name: string;
  value: FrontmatterValue;
  /** The lines of a value that can't be edited here, in its place. */
  longValue: string | null;
  onRename: (name: string) => void;
  onChange: (value: FrontmatterValue) => void;
  onRemove: () => void;
}

/** One property. */
export function PropertyRow({
  name,
  value,
  longValue,
  onRename,
  onChange,
  onRemove,
}: PropertyRowProps) {
  const kind = longValue === null ? inferKind(name, value) : "list";
  const nameField = useRef<HTMLInputElement>(null);
  const valueBox = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (nameField.current) nameField.current.value = name;
  }, [name]);

  function handleKeyDown({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>) {
    if (nativeEvent.isComposing || (key !== "Enter" && key !== "Escape")) return;
    if (key === "Enter") return focusValue();
    currentTarget.value = name;
    currentTarget.blur();
  }
  function handleBlur({ currentTarget, relatedTarget }: FocusEvent<HTMLInputElement>) {
    const typedName = currentTarget.value;
    currentTarget.value = name; // should the new one be refused
    if (typedName === name) return;
    if (!valueBox.current?.contains(relatedTarget)) return onRename(typedName);
    // Who goes on to the value finds another field there, if the new name asks for one.
    flushSync(() => onRename(typedName));
    if (!relatedTarget?.isConnected) focusValue();
  }
  function focusValue() {
    valueBox.current?.querySelector<HTMLElement>("input, select, textarea")?.focus();
  }

  return (
    <div className={styles.row}>
      <div className={styles.rowHeader}>
        <input
          ref={nameField}
          className={styles.name}
          aria-label="Property name"
          spellCheck={false}
          onKeyDown={handleKeyDown}
          onBlur={handleBlur}
        />
        <span className={styles.kind}>{kind}</span>
        <button
          type="button"
          className={styles.remove}
          tabIndex={-1}
          title="Remove property"
          aria-label="Remove property"
          onClick={onRemove}
        >
          ×
        </button>
      </div>
      <div ref={valueBox}>
        {longValue === null ? (
          <ValueEditor name={name} kind={kind} value={value} onChange={onChange} />
        ) : (
          <LongValue name={name} text={longValue} />
        )}
      </div>
    </div>
  );
}
