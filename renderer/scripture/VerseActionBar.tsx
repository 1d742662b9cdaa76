import type { ReactNode } from "react";
import { keepFocus } from "../ui/keep-focus";
import { inSystemWords } from "../ui/platform";
import type { HighlightColor } from "./highlights";
import { CopyIcon, InsertIcon, MarkerIcon, PencilIcon } from "./icons";
import styles from "./VerseActionBar.module.css";
import type { BoundVerseActions } from "./verse-actions";

interface VerseActionBarProps extends BoundVerseActions {
  /** Names the selected verses. */
  selectionLabel: string;
  currentHighlight: HighlightColor;
  /** A short one names neither the verses nor the keys, and in the shortest no button has both picture and words. */
  length: "whole" | "short" | "shortest";
  onClear: () => void;
}

/** What can be done with the selected verses. */
export function VerseActionBar({
  selectionLabel,
  insertTargetLabel,
  currentHighlight,
  length,
  onCapture,
  onInsert,
  onCopy,
  onCycleHighlight,
  onClear,
}: VerseActionBarProps) {
  const insertLabel = `Insert into ${insertTargetLabel}`;
  const highlightName = currentHighlight === "none" ? "off" : currentHighlight;
  return (
    <div
      role="toolbar"
      aria-label={`Actions for ${selectionLabel}`}
      className={styles.bar}
      data-length={length}
      onMouseDown={keepFocus} // verses are inserted at the caret
    >
      <span className={styles.label}>{selectionLabel}</span>
      <ActionButton primary icon={<PencilIcon />} keyHint="N" onClick={onCapture}>
        Write a thought
      </ActionButton>
      {insertTargetLabel !== null && (
        <ActionButton
          shrinks
          icon={<InsertIcon />}
          keyHint="I"
          title={insertLabel}
          onClick={onInsert}
        >
          {insertLabel}
        </ActionButton>
      )}
      <ActionButton icon={<CopyIcon />} keyHint="⌘C" title="Copy as a quote" onClick={onCopy}>
        Copy
      </ActionButton>
      <ActionButton
        icon={<MarkerIcon color={currentHighlight} />}
        title={`Highlight: ${highlightName}`}
        onClick={onCycleHighlight}
      >
        Highlight
      </ActionButton>
      <ActionButton title="Clear selection" label="Clear selection" onClick={onClear}>
        ×
      </ActionButton>
    </div>
  );
}

interface ActionButtonProps {
  onClick: () => void;
  /** The text. */
  children: ReactNode;
  icon?: ReactNode;
  /** The key that does the same. The panes listen to it themselves. */
  keyHint?: string;
  /** The tooltip. */
  title?: string;
  /** Its name for screen readers, where the text is none. */
  label?: string;
  primary?: boolean;
  /** Whether its text is cut where there is little room. */
  shrinks?: boolean;
}

function ActionButton({
  onClick,
  children,
  icon,
  keyHint,
  title,
  label,
  primary = false,
  shrinks = false,
}: ActionButtonProps) {
  return (
    <button
      type="button"
      className={styles.action}
      data-primary={primary || undefined}
      data-shrinks={shrinks || undefined}
      title={title}
      aria-label={label}
      onClick={onClick}
    >
      {icon}
      <span className={styles.text}>{children}</span>
      {keyHint && <kbd className={styles.key}>{inSystemWords(keyHint)}</kbd>}
    </button>
  );
}
