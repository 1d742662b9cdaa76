import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import styles from "./Properties.module.css";
import { addChip } from "./property-kinds";

interface ChipEditorProps {
  name: string;
  items: string[];
  onChange: (items: string[]) => void;
}

/** A list of short texts. Enter, a comma or leaving the field adds what is typed. */
export function ChipEditor({ name, items, onChange }: ChipEditorProps) {
  const [typed, setTyped] = useState("");
  const field = useRef<HTMLInputElement>(null);

  function add(text: string): void {
    const newItems = addChip(items, text);
    setTyped(newItems ? "" : text);
    if (newItems && newItems !== items) onChange(newItems);
  }
  const addTyped = useEffectEvent(() => add(typed));
  // A key may lead to another note, and then the field goes without losing its focus.
  useLayoutEffect(() => () => addTyped(), []);

  function handleKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Enter") {
      event.preventDefault();
      add(typed);
    } else if (event.key === "Backspace" && typed === "" && items.length > 0) {
      event.preventDefault();
      onChange(items.slice(0, -1));
    }
  }

  return (
    <div className={styles.chips}>
      {items.map((item, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a note may hold the same text twice
        <span key={i} className={styles.chip}>
          <span className="qm-one-line">
            <bdi>{item}</bdi>
          </span>
          <button
            type="button"
            tabIndex={-1}
            title="Remove"
            aria-label={`Remove ${item}`}
            onClick={({ currentTarget }) => {
              onChange(items.toSpliced(i, 1));
              // The button is about to go.
              if (currentTarget === document.activeElement) field.current?.focus();
            }}
          >
            ×
          </button>
        </span>
      ))}
      <input
        ref={field}
        aria-label={name}
        placeholder={items.length === 0 ? "Add tag…" : ""}
        value={typed}
        onChange={({ target: { value } }) => (value.endsWith(",") ? add(value) : setTyped(value))}
        onKeyDown={handleKeyDown}
        onBlur={() => add(typed)}
      />
    </div>
  );
}
