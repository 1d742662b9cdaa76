import type { FocusEvent, KeyboardEvent } from "react";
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

/** One property. A renamed one needs a new row: its name belongs into the `key`. */
export function PropertyRow({
  name,
  value,
  longValue,
  onRename,
  onChange,
  onRemove,
}: PropertyRowProps) {
  const kind = longValue === null ? inferKind(name, value) : "list";

  function handleKeyDown({ key, currentTarget, nativeEvent }: KeyboardEvent<HTMLInputElement>) {
    if (nativeEvent.isComposing || (key !== "Enter" && key !== "Escape")) return;
    if (key === "Escape") currentTarget.value = name;
    currentTarget.blur();
  }
  function handleBlur({ currentTarget }: FocusEvent<HTMLInputElement>) {
    const typedName = currentTarget.value;
    currentTarget.value = name; // should the new one be refused
    if (typedName !== name) onRename(typedName);
  }

  return (
    <div className={styles.row}>
      <div className={styles.rowHeader}>
        <input
          className={styles.name}
          aria-label="Property name"
          spellCheck={false}
          defaultValue={name}
          onKeyDown={handleKeyDown}
          onBlur={handleBlur}
        />
        <span className={styles.kind}>{kind}</span>
        <button
          type="button"
          className={styles.remove}
          title="Remove property"
          aria-label="Remove property"
          onClick={onRemove}
        >
          ×
        </button>
      </div>
      {longValue === null ? (
        <ValueEditor name={name} kind={kind} value={value} onChange={onChange} />
      ) : (
        <LongValue name={name} text={longValue} />
      )}
    </div>
  );
}
