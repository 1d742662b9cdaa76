import {
  type CSSProperties,
  type KeyboardEvent,
  memo,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import type { BibleBook } from "../../../shared/bible/records";
import {
  type ChapterHeat,
  getUserChapterTopVerses,
  userHeatTotal,
  type VerseVotes,
} from "../../notes/verse-heat";
import { ButtonRows } from "../../ui/list/ButtonRows";
import type { VerseCitations } from "../verse-citations";
import styles from "./CanonHeatmap.module.css";
import { alphaFor, type BookHeatRow, listHeatRows } from "./heat-rows";

/** On its way to the panel the pointer crosses other chapters: only one that it stays on counts. */
const HOVER_DELAY_MS = 60;

interface CanonHeatmapProps {
  /** Empty until they have been read. */
  books: readonly BibleBook[];
  /** `null` until the notes have been read. */
  citations: VerseCitations | null;
  onOpenChapter: (book: string, chapter: number) => void;
  /** Left out, an empty map doesn't offer it. */
  onOpenBible?: () => void;
}

interface HoveredChapter extends Pick<ChapterHeat, "chapter" | "total"> {
  book: string;
  topVerses: VerseVotes[];
}

/** The whole Bible as a grid of its chapters: the more often the notes cite one, the more golden. */
export function CanonHeatmap({ books, citations, onOpenChapter, onOpenBible }: CanonHeatmapProps) {
  const [hovered, setHovered] = useState<HoveredChapter | null>(null);
  const total = useMemo(() => (citations ? userHeatTotal(citations.heat) : 0), [citations]);
  const show = useCallback(
    (book: string, { chapter, total }: ChapterHeat) => {
      if (!citations) return;
      const topVerses = getUserChapterTopVerses(citations.heat, book, chapter);
      setHovered({ book, chapter, total, topVerses });
    },
    [citations],
  );

  function drawGrid() {
    if (!citations || books.length === 0)
      return <p className={styles.message}>Reading your notes…</p>;
    if (total === 0) return <EmptyState onOpenBible={onOpenBible} />;
    return <Grid citations={citations} books={books} onShow={show} onOpenChapter={onOpenChapter} />;
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the chapter stays on the way to its button
    <div className={styles.pane} onMouseLeave={() => setHovered(null)}>
      <div className={styles.area}>{drawGrid()}</div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keys scroll it */}
      <aside className={styles.panel} tabIndex={0} aria-label="In your notes">
        {hovered ? (
          <ChapterPanel hovered={hovered} onOpenChapter={onOpenChapter} />
        ) : (
          <StudyPanel total={total} />
        )}
      </aside>
    </div>
  );
}

interface CellActions {
  /** Shows a chapter in the panel. */
  onShow: (book: string, heat: ChapterHeat) => void;
  onOpenChapter: CanonHeatmapProps["onOpenChapter"];
}

interface GridProps extends CellActions {
  books: readonly BibleBook[];
  citations: VerseCitations;
}

const Grid = memo(function Grid({ books, citations, ...actions }: GridProps) {
  const rows = useMemo(() => listHeatRows(citations.heat, books), [citations, books]);
  const max = Math.max(1, ...rows.map(({ bookMax }) => bookMax));
  const drawTestament = (title: string, testament: BibleBook["testament"]) => (
    <section className={styles.testament}>
      <h2 className="qm-label">{title}</h2>
      {rows
        .filter(({ book }) => book.testament === testament)
        .map((row) => (
          <BookRow key={row.book.name} row={row} max={max} {...actions} />
        ))}
    </section>
  );
  return (
    <ButtonRows>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: hears what its cells are asked */}
      <div onKeyDown={stepThroughCells} style={heatStyle(0, max)}>
        {drawTestament("Old Testament", "OT")}
        {drawTestament("New Testament", "NT")}
      </div>
    </ButtonRows>
  );
});

interface BookRowProps extends CellActions {
  row: BookHeatRow;
  /** Of the most cited chapter of all books. */
  max: number;
}

function BookRow({ row, max, onShow, onOpenChapter }: BookRowProps) {
  const timerRef = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timerRef.current), []);
  const { name } = row.book;
  return (
    <div className={styles.book}>
      <span className={`qm-one-line ${styles.name}`}>{name}</span>
      <div className={styles.cells} data-cells>
        {row.chapters.map((heat) => {
          const { chapter, total } = heat;
          const count = total > 0 ? `${countMentions(total)} in your notes` : "not yet cited";
          return (
            <button
              key={chapter}
              type="button"
              tabIndex={-1}
              className={styles.cell}
              style={total > 0 ? heatStyle(total, max) : undefined} // the others have the grid's
              title={`${name} ${chapter} — ${count}`}
              aria-label={`${name} chapter ${chapter}, ${total} mentions`}
              onMouseEnter={() => {
                timerRef.current = setTimeout(onShow, HOVER_DELAY_MS, name, heat);
              }}
              onMouseLeave={() => clearTimeout(timerRef.current)}
              onFocus={() => onShow(name, heat)}
              onClick={() => onOpenChapter(name, chapter)}
            />
          );
        })}
      </div>
    </div>
  );
}

function heatStyle(total: number, max: number): CSSProperties {
  return { "--heat": alphaFor(total, max) } as CSSProperties;
}

/** The arrow keys lead through a book, and to the same chapter of its neighbours. */
function stepThroughCells(event: KeyboardEvent<HTMLElement>): void {
  if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return;
  const cell = event.target as HTMLElement;
  const rows = Array.from(event.currentTarget.querySelectorAll("[data-cells]"));
  const row = rows.findIndex((row) => row.contains(cell));
  const column = Array.from(rows[row]?.children ?? []).indexOf(cell);
  const findInRow = (row: Element | undefined) => row?.children[column] ?? row?.lastElementChild;
  const targets: Record<string, () => Element | null | undefined> = {
    ArrowLeft: () => cell.previousElementSibling,
    ArrowRight: () => cell.nextElementSibling,
    ArrowUp: () => findInRow(rows[row - 1]),
    ArrowDown: () => findInRow(rows[row + 1]),
  };
  const findTarget = targets[event.key];
  if (!findTarget) return;
  event.preventDefault();
  event.stopPropagation();
  (findTarget() as HTMLElement | null | undefined)?.focus();
}

interface ChapterPanelProps extends Pick<CellActions, "onOpenChapter"> {
  hovered: HoveredChapter;
}

function ChapterPanel({ hovered, onOpenChapter }: ChapterPanelProps) {
  const { book, chapter, total, topVerses } = hovered;
  return (
    <>
      <p className="qm-label">Hovering</p>
      <h2 className={styles.title}>
        {book} {chapter}
      </h2>
      <p>In your notes: {countMentions(total)}</p>
      <p className={`qm-label ${styles.subtitle}`}>Most-cited verses here</p>
      {topVerses.length === 0 && <p>You haven't cited this chapter yet.</p>}
      <ul className={styles.verses}>
        {topVerses.map(({ verse, votes }) => (
          <li key={verse}>
            <span>
              {book} {chapter}:{verse}
            </span>
            <span>{votes}</span>
          </li>
        ))}
      </ul>
      <button
        type="button"
        className={`qm-button ${styles.open}`}
        onClick={() => onOpenChapter(book, chapter)}
      >
        Open {book} {chapter}
      </button>
    </>
  );
}

const LEGEND = [0.03, 0.15, 0.3, 0.5, 0.75, 1];

function StudyPanel({ total }: { total: number }) {
  return (
    <>
      <p className="qm-label">Your study map</p>
      <h2 className={styles.title}>Where you've been working in Scripture</h2>
      <p>
        Each cell is a chapter. The warmer the gold, the more often verses in that chapter appear in
        your notes. Hover to preview; click to open it in the reader.
      </p>
      <p className={`qm-label ${styles.subtitle}`}>Your citations so far</p>
      <p className={styles.total}>{total.toLocaleString()}</p>
      <p>verse mentions across your notes</p>
      <div className={styles.legend} aria-hidden="true">
        {LEGEND.map((heat) => (
          <span key={heat} className={styles.swatch} style={{ "--heat": heat } as CSSProperties} />
        ))}
      </div>
      <p className={styles.ends} aria-hidden="true">
        <span>unstudied</span>
        <span>most studied</span>
      </p>
    </>
  );
}

function EmptyState({ onOpenBible }: Pick<CanonHeatmapProps, "onOpenBible">) {
  return (
    <div className={styles.empty}>
      <p className="qm-label">Your map is blank</p>
      <h1 className={styles.title}>The heatmap fills in as you study.</h1>
      <p>
        Whenever you capture a verse into a note — through the Bible browser, a sermon outline, or
        any note that references a passage — the chapter you cited lights up here. Over time this
        becomes a picture of where your preaching and study actually live in Scripture.
      </p>
      {onOpenBible && (
        <button type="button" className={`qm-button ${styles.open}`} onClick={onOpenBible}>
          Open the Bible browser
        </button>
      )}
    </div>
  );
}

function countMentions(total: number): string {
  return `${total} ${total === 1 ? "mention" : "mentions"}`;
}
