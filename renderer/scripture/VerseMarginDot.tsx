import {
  type ComponentProps,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import type { VerseMention } from "../notes/verse-backlinks";
import { isPageCovered, KEPT_ABOVE_PAGE } from "../ui/above-page";
import { placeBesideBadge } from "./placement";
import { returnFocus, useDismiss } from "./useDismiss";
import styles from "./VerseMarginDot.module.css";

interface VerseMarginDotProps {
  /** The notes that cite the verse. */
  notes: readonly VerseMention[];
  onOpenNote?: (path: string) => void;
  tabIndex?: 0 | -1;
}

const HOVER_DELAY_MS = 150;
const LISTED_NOTES = 8;

/** A badge with the number of notes that cite a verse, if any. It opens the only one, or their list. */
export function VerseMarginDot(props: VerseMarginDotProps) {
  const [firstNote] = props.notes;
  return firstNote && <Badge {...props} firstNote={firstNote} />;
}

function Badge({
  notes,
  firstNote,
  onOpenNote,
  tabIndex,
}: VerseMarginDotProps & { firstNote: VerseMention }) {
  const badgeRef = useRef<HTMLButtonElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpen, setIsOpen] = useState(false);
  useEffect(() => () => clearTimeout(timer.current), []);

  function open(wanted: boolean): void {
    clearTimeout(timer.current);
    setIsOpen(wanted);
  }

  /** One timer serves both ways, so that the list stays while the pointer goes over to it. */
  function openSoon(wanted: boolean): void {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setIsOpen(wanted && !isPageCovered()), HOVER_DELAY_MS);
  }

  function openNote({ path }: VerseMention): void {
    open(false);
    onOpenNote?.(path);
  }

  const hover = { onMouseEnter: () => openSoon(true), onMouseLeave: () => openSoon(false) };
  return (
    <>
      <button
        ref={badgeRef}
        type="button"
        tabIndex={tabIndex}
        className={styles.badge}
        aria-label={countNotes(notes)}
        onClick={(event) => {
          event.stopPropagation();
          if (notes.length === 1) openNote(firstNote);
          else open(!isOpen);
        }}
        {...hover}
      >
        {notes.length}
      </button>
      {isOpen && (
        <NoteList
          badgeRef={badgeRef}
          notes={notes}
          onOpenNote={openNote}
          onClose={() => open(false)}
          {...hover}
        />
      )}
    </>
  );
}

interface NoteListProps extends Pick<ComponentProps<"div">, "onMouseEnter" | "onMouseLeave"> {
  badgeRef: RefObject<HTMLElement | null>;
  notes: readonly VerseMention[];
  onOpenNote: (note: VerseMention) => void;
  onClose: () => void;
}

/** Drawn above the whole window, where the scrolling page can't cut it off. */
function NoteList({ badgeRef, notes, onOpenNote, onClose, ...hover }: NoteListProps) {
  const ref = useRef<HTMLDivElement>(null);
  useDismiss([badgeRef, ref], onClose);
  useLayoutEffect(() => {
    const [badge, list] = [badgeRef.current, ref.current];
    if (!badge || !list) return;
    const size = { width: list.offsetWidth, height: list.offsetHeight };
    const window = { width: innerWidth, height: innerHeight };
    const { left, top } = placeBesideBadge(badge.getBoundingClientRect(), size, window);
    Object.assign(list.style, { left: `${left}px`, top: `${top}px` });

    // Who has pressed the badge goes on in its list, who only points at it keeps the focus.
    if (document.activeElement !== badge) return;
    list.querySelector("button")?.focus();
    return () => returnFocus(list, badge);
  }, [badgeRef]);

  return createPortal(
    <div
      ref={ref}
      role="dialog"
      aria-label="Notes on this verse"
      className={styles.list}
      {...hover}
      {...KEPT_ABOVE_PAGE}
      onKeyDown={(event) => {
        // A list around the badge would take the arrow keys, but commands go on to the window.
        if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
      }}
    >
      <p className={styles.count}>{countNotes(notes)}</p>
      {notes.slice(0, LISTED_NOTES).map((note) => (
        <button
          key={note.path}
          type="button"
          className={`qm-one-line ${styles.note}`}
          title={note.name}
          onClick={() => onOpenNote(note)}
        >
          {note.name}
        </button>
      ))}
      {notes.length > LISTED_NOTES && (
        <p className={styles.more}>+{notes.length - LISTED_NOTES} more</p>
      )}
    </div>,
    document.body,
  );
}

function countNotes({ length }: readonly VerseMention[]): string {
  return `${length} ${length === 1 ? "note" : "notes"} on this verse`;
}
