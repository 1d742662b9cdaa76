/*
 * A small form that holds the name while it is typed and hands it to `onMake` on submit, by Enter
 * or the button, or calls `onCancel` on Escape.
 */
import { type RefObject, useState } from "react";
import fields from "./field.module.css";
import { FolderIcon } from "./icons";
import styles from "./NewFolder.module.css";

interface NewFolderProps {
  ref: RefObject<HTMLInputElement | null>;
  proposedName: string;
  onMake: (name: string) => void;
  onCancel: () => void;
}

/** Asks for the name of a new folder. */
export function NewFolder({ ref, proposedName, onMake, onCancel }: NewFolderProps) {
  // The proposal is only the starting value; a later change of the prop doesn't replace what has
  // been typed.
  const [name, setName] = useState(proposedName);
  return (
    <form
      className={styles.newFolder}
      onSubmit={(event) => {
        // Keeps the browser from sending the form and loading a new document.
        event.preventDefault();
        onMake(name);
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape") return;
        // Otherwise key handlers further up would get this Escape too.
        event.stopPropagation();
        onCancel();
      }}
    >
      <FolderIcon />
      <input
        ref={ref}
        className={fields.field}
        aria-label="Name of the new folder"
        value={name}
        // biome-ignore lint/a11y/noAutofocus: the person types here next
        autoFocus
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
      />
      <button type="submit" className="qm-button">
        Make
      </button>
    </form>
  );
}
