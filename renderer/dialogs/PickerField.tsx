import type { MouseEvent } from "react";
import styles from "./PickerField.module.css";

interface PickerFieldProps {
  /** Also its name for screen readers. */
  placeholder: string;
  query: string;
  onChange: (text: string) => void;
  /** Of the list below. The id of each row is this one, a hyphen and the row's index. */
  listId: string;
  /** The index of the row that Enter picks; `null` without rows. */
  current: number | null;
  className?: string;
}

/** The field above a list to pick from. It keeps the keyboard while the arrow keys go through the rows. */
export function PickerField({
  placeholder,
  query,
  onChange,
  listId,
  current,
  className = "",
}: PickerFieldProps) {
  return (
    <input
      className={`${styles.field} ${className}`}
      role="combobox"
      aria-expanded
      aria-controls={listId}
      aria-activedescendant={current === null ? undefined : `${listId}-${current}`}
      placeholder={placeholder}
      value={query}
      onChange={(event) => onChange(event.target.value)}
      data-autofocus
      spellCheck={false}
      autoComplete="off"
      autoCorrect="off"
      autoCapitalize="off"
    />
  );
}

/** For the list: a press on one of its rows would take the focus from the field. */
export function keepFocusInField(event: MouseEvent): void {
  event.preventDefault();
}
