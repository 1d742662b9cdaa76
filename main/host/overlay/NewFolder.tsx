import { useState } from "react";
import fields from "./field.module.css";
import { FolderIcon } from "./icons";
import styles from "./NewFolder.module.css";

interface NewFolderProps {
  onMake: (name: string) => void;
  onCancel: () => void;
}

/** Asks for the name of a new folder. */
export function NewFolder({ onMake, onCancel }: NewFolderProps) {
  const [name, setName] = useState("New folder");
  return (
    <form
      className={styles.newFolder}
      onSubmit={(event) => {
        event.preventDefault();
        onMake(name);
      }}
      onKeyDown={(event) => {
        if (event.key !== "Escape") return;
        event.stopPropagation();
        onCancel();
      }}
    >
      <FolderIcon />
      <input
        className={fields.field}
        aria-label="Name of the new folder"
        value={name}
        // biome-ignore lint/a11y/noAutofocus: the person has asked for it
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
