import type { BibleVerse, VerseRef } from "../../shared/bible/records";
import type { ContextMenuItem } from "../ui/context-menu/items";
import type { HighlightColor } from "./highlights";

/** What the window can do with verses. `verses` are the records of all that the reference names. */
export interface VerseActions {
  /** Files the verses under a topic, as a new note to write a thought into. */
  onCaptureVerse?: (ref: VerseRef, verses: BibleVerse[]) => void;
  /** The name of the note that verses can be put into; `null` when no other pane shows one. */
  insertTargetLabel: string | null;
  onInsertVerse?: (ref: VerseRef, verses: BibleVerse[]) => void;
  /** Copies them as a quote. */
  onCopyVerse?: (ref: VerseRef, verses: BibleVerse[]) => void;
  /** Gives every verse of the reference the colour that follows the first one's. */
  onHighlightVerse?: (ref: VerseRef) => void;
}

/** The same for certain verses, as their bar, menu and keys need it. */
export interface BoundVerseActions {
  onCapture: () => void;
  insertTargetLabel: string | null;
  onInsert: () => void;
  onCopy: () => void;
  onCycleHighlight: () => void;
}

export function bindVerseActions(
  actions: VerseActions,
  ref: VerseRef,
  verses: BibleVerse[],
): BoundVerseActions {
  return {
    onCapture: () => actions.onCaptureVerse?.(ref, verses),
    insertTargetLabel: actions.insertTargetLabel,
    onInsert: () => actions.onInsertVerse?.(ref, verses),
    onCopy: () => actions.onCopyVerse?.(ref, verses),
    onCycleHighlight: () => actions.onHighlightVerse?.(ref),
  };
}

const HIGHLIGHT_LABELS: Record<HighlightColor, string> = {
  none: "Highlight (yellow)",
  yellow: "Highlight (change to blue)",
  blue: "Highlight (change to pink)",
  pink: "Clear highlight",
};

/** The entries of a verse's menu. `onOpenChapter` is for verses outside their chapter. */
export function listVerseMenuItems(
  { onCapture, insertTargetLabel, onInsert, onCopy, onCycleHighlight }: BoundVerseActions,
  highlight: HighlightColor,
  onOpenChapter?: () => void,
): ContextMenuItem[] {
  const insert = { label: `Insert into “${insertTargetLabel}”`, onSelect: onInsert };
  return [
    { label: "Write a thought", onSelect: onCapture },
    ...(insertTargetLabel === null ? [] : [insert]),
    { label: "Copy as quote", onSelect: onCopy },
    ...(onOpenChapter ? [{ label: "Open chapter", onSelect: onOpenChapter }] : []),
    { kind: "separator" },
    { label: HIGHLIGHT_LABELS[highlight], onSelect: onCycleHighlight },
  ];
}
