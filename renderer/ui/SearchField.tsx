import type { Ref } from "react";
import { SearchIcon } from "./icons";
import styles from "./SearchField.module.css";

interface SearchFieldProps {
  /** What it searches. It stands in the empty field, and is its name for screen readers. */
  label: string;
  query: string;
  onChange: (text: string) => void;
  /** Stands in the field, which takes no text, while there is nothing to search yet. */
  waitingText?: string;
  ref?: Ref<HTMLInputElement>;
}

export function SearchField({ label, query, onChange, waitingText, ref }: SearchFieldProps) {
  return (
    <div className={styles.field}>
      <SearchIcon size={15} className={styles.icon} />
      <input
        ref={ref}
        type="search"
        className={styles.input}
        value={query}
        disabled={waitingText !== undefined}
        placeholder={waitingText ?? label}
        aria-label={label}
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
      />
      {query !== "" && (
        <button
          type="button"
          className={styles.clear}
          title="Clear search"
          aria-label="Clear search"
          tabIndex={-1} // Escape does the same
          onMouseDown={(event) => event.preventDefault()} // the field keeps the keyboard
          onClick={() => onChange("")}
        >
          ×
        </button>
      )}
    </div>
  );
}
