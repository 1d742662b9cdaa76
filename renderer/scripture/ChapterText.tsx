import {
  type FocusEvent,
  type KeyboardEvent,
  useDeferredValue,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import type { BibleVerse, VerseRef } from "../../shared/bible/records";
import { formatVerseSpec } from "../../shared/bible/verse-texts";
import { getVerseNotes } from "../notes/verse-backlinks";
import { getUserHeatScalar } from "../notes/verse-heat";
import { useRowMenu } from "../ui/context-menu/useRowMenu";
import { bibleChapterToPath } from "../workspace/tab-paths";
import { highlightOf } from "./highlights";
import { hasReadingPlace, keepReadingPlace, nameTab, useReadingPlace } from "./reading-places";
import { ScriptureText } from "./ScripturePane";
import { SelectionBar } from "./SelectionBar";
import type { VerseSurroundings } from "./scripture-inputs";
import { VerseRow } from "./VerseRow";
import { bindVerseActions, listVerseMenuItems, type VerseActions } from "./verse-actions";
import { dragVerses } from "./verse-drag";
import { useVerseKeys } from "./verse-keys";
import {
  rangeOf,
  selectByClick,
  selectionToRef,
  type VerseSelection,
  versesInSelection,
} from "./verse-selection";

interface ChapterTextProps extends VerseSurroundings, VerseActions {
  /** Of the pane: one's place in the chapter is kept for each. */
  groupId: string;
  /** All of one chapter, at least one. */
  verses: BibleVerse[];
  onOpenNote?: (path: string) => void;
  /** While search results stand in its place. The selection stays, its bar and keys rest. */
  isHidden: boolean;
  /** To be selected and brought into view, once its chapter is this one. */
  foundVerse: VerseRef | null;
  onFoundVerseShown: () => void;
}

/** The verses of a chapter, of which one or a run can be selected. */
export function ChapterText({
  groupId,
  verses,
  onOpenNote,
  isHidden,
  foundVerse,
  onFoundVerseShown,
  citations,
  highlights,
  activeTopicVerses,
  ...verseActions
}: ChapterTextProps) {
  const { book, chapter, translation } = verses[0] as BibleVerse;
  const isFoundHere = foundVerse?.book === book && foundVerse.chapter === chapter;
  const foundNumber = isFoundHere ? foundVerse.verse : undefined;

  const scrollerRef = useRef<HTMLDivElement>(null);
  const tab = nameTab(groupId, bibleChapterToPath(book, chapter));
  // The first page of a long chapter comes at once, the rest with the next pictures.
  const isAtBeginning = !foundNumber && !hasReadingPlace(tab);
  const drawnVerses = useDeferredValue(verses, isAtBeginning ? verses.slice(0, 40) : verses);
  useReadingPlace(tab, scrollerRef, isHidden);
  const [selection, setSelection] = useState<VerseSelection | null>(null);
  /** The row that the Tab key goes to; the arrow keys lead to the others. */
  const [tabStop, setTabStop] = useState(verses[0]?.verse);
  const heat = useMemo(
    () => verses.map((verse) => (citations ? getUserHeatScalar(citations.heat, verse) : 0)),
    [verses, citations],
  );
  const heatMax = Math.max(1, ...heat);

  const range = selection && rangeOf(selection);
  const selectedRef = selection && selectionToRef(book, chapter, selection);
  const selectedVerses = selection ? versesInSelection(verses, selection) : [];
  const selectionActions = selectedRef && {
    ...bindVerseActions(verseActions, selectedRef, selectedVerses),
    onClear: () => setSelection(null),
  };
  useVerseKeys(selection, isHidden ? null : selectionActions);

  const { openMenu, portal } = useRowMenu((verse: BibleVerse) =>
    listVerseMenuItems(
      bindVerseActions(verseActions, refOf(verse), [verse]),
      highlightOf(highlights, verse),
    ),
  );

  useEffect(() => {
    if (!foundNumber) return;
    setSelection({ anchor: foundNumber, head: foundNumber });
    onFoundVerseShown();
    requestAnimationFrame(() => {
      const row = scrollerRef.current?.querySelector(`[data-verse="${foundNumber}"]`);
      row?.scrollIntoView({ behavior: "smooth", block: "center" });
    });
  }, [foundNumber, onFoundVerseShown]);

  return (
    <>
      <ScriptureText
        ref={scrollerRef}
        onScroll={({ currentTarget }) => !isHidden && keepReadingPlace(tab, currentTarget)}
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: hears what its rows are asked */}
        <div
          onKeyDown={stepThroughRows}
          onFocus={(event) => setTabStop(findVerse(event) ?? tabStop)}
        >
          {drawnVerses.map((verse, i) => {
            const { verse: number } = verse;
            const selected = range !== null && number >= range.start && number <= range.end;
            return (
              <VerseRow
                key={number}
                verse={verse}
                selected={selected}
                highlight={highlightOf(highlights, verse)}
                inActiveTopic={activeTopicVerses.has(formatVerseSpec(refOf(verse)))}
                heat={heat[i] ?? 0}
                heatMax={heatMax}
                notes={
                  citations
                    ? getVerseNotes(citations.backlinks, verse.book, verse.chapter, number)
                    : []
                }
                draggable={selected}
                onDragStart={({ dataTransfer }) => {
                  if (!selectedRef) return;
                  dragVerses(dataTransfer, selectedRef, selectedVerses, translation);
                }}
                onClick={(_, isShiftHeld) => {
                  setSelection(selectByClick(selection, number, isShiftHeld));
                  setTabStop(number);
                }}
                onContextMenu={(event) => openMenu(event, verse)}
                onCaptureThis={() => verseActions.onCaptureVerse?.(refOf(verse), [verse])}
                onOpenNote={onOpenNote}
                tabIndex={number === tabStop ? 0 : -1}
              />
            );
          })}
        </div>
      </ScriptureText>
      {selectedRef && selectionActions && !isHidden && (
        <SelectionBar
          scrollerRef={scrollerRef}
          selectionLabel={formatVerseSpec(selectedRef)}
          currentHighlight={highlightOf(highlights, selectedRef)}
          {...selectionActions}
        />
      )}
      {portal}
    </>
  );
}

function refOf({ book, chapter, verse }: BibleVerse): VerseRef {
  return { book, chapter, verse };
}

function stepThroughRows(event: KeyboardEvent<HTMLElement>): void {
  const row = (event.target as HTMLElement).closest("[data-verse]");
  const next = { ArrowDown: row?.nextElementSibling, ArrowUp: row?.previousElementSibling }[
    event.key
  ];
  const number = next?.querySelector("button");
  if (!number) return;
  event.preventDefault();
  number.focus();
}

function findVerse({ target }: FocusEvent<HTMLElement>): number | null {
  const row = target.closest<HTMLElement>("[data-verse]");
  return row ? Number(row.dataset.verse) : null;
}
