import { memo, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { parseFrontmatter, renameProperty } from "../../shared/front-matter";
import { EmptyMessage } from "./EmptyMessage";
import styles from "./Properties.module.css";
import { PropertyRow } from "./PropertyRow";
import {
  addProperty,
  readLongValue,
  readNewName,
  removeProperty,
  setProperty,
} from "./property-changes";

interface PropertiesProps {
  /** The note's text; `null` without a note, and until it is read. */
  content: string | null;
  /**
   * Tells how the note reads this very moment: what a change starts from. It and `onChange` mean the
   * same note for as long as the form lives.
   */
  readContent: () => string | null;
  /** Takes the whole text of the note with its new properties. */
  onChange: (content: string) => void;
}

/**
 * The properties of one note as a form. Another note needs another one: give it a `key`. It rests
 * while someone types below the properties, as each drawing has the browser draw all its fields.
 */
export const Properties = memo(
  PropertiesForm,
  (before, now) => cutFrontmatter(before.content) === cutFrontmatter(now.content),
);

function cutFrontmatter(content: string | null): string | undefined {
  return content?.slice(0, parseFrontmatter(content).end);
}

function PropertiesForm({ content, readContent, onChange }: PropertiesProps) {
  // What the form writes comes back as `content` only after a pause. Until then it is shown from here.
  const [shown, setShown] = useState({ content, text: content });
  if (shown.content !== content) setShown({ content, text: content });
  const { data, skippedLines } = useMemo(() => parseFrontmatter(shown.text ?? ""), [shown.text]);
  const [rowKeys] = useState(() => new RowKeys());
  const addButton = useRef<HTMLButtonElement>(null);

  function change(edit: (note: string) => string): void {
    const before = readContent() ?? content ?? "";
    const text = edit(before);
    setShown({ content, text });
    if (text !== before) onChange(text);
  }

  function rename(name: string, typedName: string): void {
    const newName = readNewName(data, name, typedName);
    if (newName === name) return;
    rowKeys.rename(name, newName);
    change((note) => renameProperty(note, name, newName));
  }

  function add(): void {
    flushSync(() => change(addProperty));
    addButton.current?.scrollIntoView({ block: "nearest" });
    // The new row stands right above the button, and its name comes first.
    const nameField = addButton.current?.previousElementSibling?.querySelector("input");
    nameField?.focus();
    nameField?.select();
  }

  if (content === null) return <EmptyMessage>Open a note to see its properties.</EmptyMessage>;
  return (
    <div className={styles.form}>
      {data.size === 0 && <EmptyMessage>No properties yet.</EmptyMessage>}
      {Array.from(data, ([name, value]) => (
        <PropertyRow
          key={rowKeys.of(name)}
          name={name}
          value={value}
          longValue={readLongValue(value, skippedLines.get(name))}
          onRename={(typedName) => rename(name, typedName)}
          onChange={(newValue) => change((note) => setProperty(note, name, newValue))}
          onRemove={() => {
            flushSync(() => change((note) => removeProperty(note, name)));
            // What had the focus may have gone with it.
            if (document.activeElement === document.body)
              addButton.current?.focus({ preventScroll: true });
          }}
        />
      ))}
      <button ref={addButton} type="button" className={styles.add} onClick={add}>
        + Add property
      </button>
    </div>
  );
}

/** Tells the rows apart. A property that is renamed here keeps its row, as the person goes on in it. */
class RowKeys {
  #keys = new Map<string, number>();
  #last = 0;

  of(name: string): number {
    const key = this.#keys.get(name) ?? ++this.#last;
    this.#keys.set(name, key);
    return key;
  }

  rename(name: string, newName: string): void {
    this.#keys.set(newName, this.of(name));
    this.#keys.delete(name);
  }
}
