import { SearchIcon } from "../../ui/icons";
import styles from "./SearchInputField.module.css";

interface SearchInputFieldProps {
  query: string;
  onChange: (text: string) => void;
  /** While there is nothing to search yet. */
  disabled: boolean;
}

export function SearchInputField({ query, onChange, disabled }: SearchInputFieldProps) {
  const placeholder = disabled ? "Loading Scripture…" : "Search Scripture";
  return (
    <div className={styles.field} data-disabled={disabled || undefined}>
      <SearchIcon size={15} className={styles.icon} />
      <input
        type="search"
        className={styles.input}
        value={query}
        disabled={disabled}
        placeholder={placeholder}
        aria-label="Search Scripture"
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
      />
      {query !== "" && (
        <button
          type="button"
          className={styles.clear}
          title="Clear search"
          aria-label="Clear search"
          onClick={() => onChange("")}
        >
          ×
        </button>
      )}
    </div>
  );
}
