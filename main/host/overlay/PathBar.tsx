import { Fragment, useEffect, useRef } from "react";
import type { Folder } from "../file-dialogs/records";
import fields from "./field.module.css";
import { PencilIcon } from "./icons";
import styles from "./PathBar.module.css";

interface PathBarProps {
  folder: Folder;
  /** The path as it is being typed, `null` while its parts show. */
  typed: string | null;
  onType: (typed: string | null) => void;
  onLeave: () => void;
  onGo: (path: string) => void;
}

/** Where the dialog is: parts to click, or a field to type in. */
export function PathBar({ folder, typed, onType, onLeave, onGo }: PathBarProps) {
  const parts = useRef<HTMLElement>(null);
  // Of a long way the end matters.
  useEffect(() => {
    parts.current?.scrollTo({ left: parts.current.scrollWidth });
  });

  if (typed !== null) {
    return (
      <input
        className={fields.field}
        aria-label="Path"
        value={typed}
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: the person has asked for it
        autoFocus
        onFocus={(event) => {
          if (typed === folder.path) event.target.select();
        }}
        onBlur={() => onType(null)}
        onChange={(event) => onType(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== "Escape") return;
          event.preventDefault();
          event.stopPropagation();
          if (event.key === "Enter") onGo(typed);
          else onLeave();
        }}
      />
    );
  }
  return (
    <div className={styles.bar}>
      <nav ref={parts} aria-label="Path">
        {folder.way.map(({ name, path }, i) => (
          <Fragment key={path}>
            {i > 0 && <span className={styles.separator}>›</span>}
            <button
              type="button"
              aria-current={path === folder.path ? "location" : undefined}
              onClick={() => onGo(path)}
            >
              {name}
            </button>
          </Fragment>
        ))}
      </nav>
      <button
        type="button"
        className={styles.type}
        aria-label="Type a path"
        onClick={() => onType(folder.path)}
      >
        <PencilIcon />
      </button>
    </div>
  );
}

/** Whether a key, pressed outside of any field, begins a path. */
export function isPathBeginning(key: string): boolean {
  return key === "/" || key === "~";
}
