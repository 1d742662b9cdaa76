import type { CSSProperties, DragEvent, MouseEvent, ReactNode } from "react";
import type { BibleVerse } from "../../shared/bible/records";
import type { SnippetSegment } from "../notes/snippets";
import type { VerseMention } from "../notes/verse-backlinks";
import { HoverIconButton } from "./HoverIconButton";
import { HIGHLIGHT_BG, HIGHLIGHT_NIB, type HighlightColor } from "./highlights";
import { PencilIcon } from "./icons";
import { VerseMarginDot } from "./VerseMarginDot";
import styles from "./VerseRow.module.css";

interface VerseRowProps {
  verse: BibleVerse;
  selected: boolean;
  highlight: HighlightColor;
  /** Whether a note of the active topic cites it. */
  inActiveTopic: boolean;
  /** How often the study cites it. */
  heat: number;
  /** The highest count among the rows shown, at least 1. */
  heatMax: number;
  /** The notes that cite it. */
  notes: readonly VerseMention[];
  draggable: boolean;
  onDragStart: (event: DragEvent) => void;
  onClick: (verse: number, isShiftHeld: boolean) => void;
  onContextMenu: (event: MouseEvent) => void;
  /** Writes a thought about this verse. */
  onCaptureThis: () => void;
  onOpenNote?: (path: string) => void;
  /** Stands in place of the verse number. */
  headline?: ReactNode;
  /** Stand in place of the text. */
  textSegments?: SnippetSegment[];
  showSelectionRing?: boolean;
  /** Of all that the keyboard reaches in the row. Among many rows one has 0. */
  tabIndex?: 0 | -1;
}

/** A verse with its marks. They have their places beside the text, so none of them moves it. */
export function VerseRow({
  verse,
  selected,
  highlight,
  inActiveTopic,
  heat,
  heatMax,
  notes,
  draggable,
  onDragStart,
  onClick,
  onContextMenu,
  onCaptureThis,
  onOpenNote,
  headline,
  textSegments,
  showSelectionRing = true,
  tabIndex,
}: VerseRowProps) {
  const colors = { "--tint": HIGHLIGHT_BG[highlight], "--nib": HIGHLIGHT_NIB[highlight] };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard opens its menu from what is in it
    <div
      className={styles.row}
      style={highlight === "none" ? undefined : (colors as CSSProperties)}
      data-verse={verse.verse}
      data-highlighted={highlight !== "none" || undefined}
      data-selected={selected || undefined}
      data-ringed={(selected && showSelectionRing) || undefined}
      data-in-topic={inActiveTopic || undefined}
      draggable={draggable}
      onDragStart={draggable ? onDragStart : undefined}
      onContextMenu={onContextMenu}
    >
      <span
        className={styles.citations}
        style={{ opacity: citationWeight(heat, heatMax) }}
        title={heat > 0 ? `You've cited this ${heat} ${heat === 1 ? "time" : "times"}` : undefined}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button in it is for the keyboard */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        className={styles.body}
        data-headed={headline !== undefined || undefined}
        onMouseDown={keepTextUnselected}
        onClick={(event) => {
          if (!hasSelectedText(event)) onClick(verse.verse, event.shiftKey);
        }}
      >
        <span className={styles.margin}>
          {headline ?? (
            <button
              type="button"
              className={styles.number}
              aria-label={`Verse ${verse.verse}`}
              aria-pressed={selected}
              tabIndex={tabIndex}
            >
              {verse.verse}
            </button>
          )}
          <VerseMarginDot notes={notes} onOpenNote={onOpenNote} tabIndex={tabIndex} />
        </span>
        <span className={styles.text} dir="auto">
          {textSegments?.length ? textSegments.map(drawSegment) : verse.text}
        </span>
      </div>
      <span className={styles.actions}>
        <HoverIconButton
          label="Write a thought about this verse"
          tabIndex={tabIndex}
          onClick={onCaptureThis}
        >
          <PencilIcon size={15} />
        </HoverIconButton>
      </span>
    </div>
  );
}

/** From 0 to 1. Where no verse is cited twice, none stands out. */
export function citationWeight(heat: number, heatMax: number): number {
  if (heat <= 0 || heatMax <= 1) return 0;
  return 0.15 + (0.85 * Math.log(heat + 1)) / Math.log(heatMax + 1);
}

/** A press with Shift extends the run of verses, not the text that the browser has selected. */
function keepTextUnselected(event: MouseEvent): void {
  if (!event.shiftKey) return;
  event.preventDefault();
  document.getSelection()?.removeAllRanges();
}

/** Whether the click ends a drag over the text, or a double click on a word. */
function hasSelectedText({ currentTarget, detail }: MouseEvent): boolean {
  const selection = document.getSelection();
  const isFromKeyboard = detail === 0;
  return (
    !isFromKeyboard && selection?.type === "Range" && selection.containsNode(currentTarget, true)
  );
}

function drawSegment({ text, highlight }: SnippetSegment, index: number): ReactNode {
  return highlight ? (
    <mark key={index} className={styles.mark}>
      {text}
    </mark>
  ) : (
    text
  );
}
