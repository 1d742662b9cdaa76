import {
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react";
import { noteName } from "../../shared/paths";
import type { FileReadResult } from "../../shared/study";
import type { PageHandle } from "../reading/ReadingView";
import { isPageCovered } from "../ui/above-page";
import { useIsUnderDock } from "../ui/dock-ground";
import { keepFocus } from "../ui/keep-focus";
import { isTextField } from "../ui/text-field";
import { PaneMessage } from "../workspace/panes/PaneMessage";
import { composeDeck, type SlideDeck } from "./deck";
import { SlideContent } from "./SlideContent";
import styles from "./SlidesPane.module.css";
import { saveSlides } from "./save-slides";
import { findSlide, parseSlides, type Slide } from "./slides";

interface NoteSlidesProps {
  filePath: string;
  /** The note's text as of the last pause in typing. */
  content: string;
}

interface DeckSlidesProps {
  deck: SlideDeck;
  /** Reads notes with all that has been typed in them. */
  readNotes: (paths: string[]) => Promise<FileReadResult[]>;
}

type SlidesPaneProps = (NoteSlidesProps | DeckSlidesProps) & { ref?: Ref<PageHandle> };

/** A note as slides, or a deck of several. */
export function SlidesPane({ ref, ...props }: SlidesPaneProps) {
  const paneRef = useRef<HTMLElement>(null);
  const showRef = useRef<SlideShowHandle>(null);
  useImperativeHandle(ref, () => {
    const focus = () => paneRef.current?.focus();
    return {
      focus,
      scrollToLine(line) {
        showRef.current?.goToLine(line);
        focus();
      },
    };
  }, []);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keys go on here
    <section ref={paneRef} className={styles.pane} aria-label="Slides" tabIndex={0}>
      {"deck" in props ? <DeckSlides {...props} /> : <NoteSlides {...props} showRef={showRef} />}
    </section>
  );
}

function NoteSlides({
  filePath,
  content,
  showRef,
}: NoteSlidesProps & { showRef: Ref<SlideShowHandle> }) {
  const name = noteName(filePath) || "Untitled";
  const slides = useMemo(() => parseSlides(content, name), [content, name]);
  return <SlideShow ref={showRef} source={filePath} slides={slides} name={name} />;
}

function DeckSlides({ deck, readNotes }: DeckSlidesProps) {
  const [texts, setTexts] = useState<ReadonlyMap<string, string>>(new Map());
  const [readDeck, setReadDeck] = useState<SlideDeck | null>(null);
  const read = useEffectEvent((paths: string[]) => readNotes(paths));
  useEffect(() => {
    let wanted = true; // an answer for the deck before belongs to nobody
    read(deck.notes.map(({ path }) => path))
      .then((results) => {
        if (wanted) setTexts(new Map(results.map(({ path, content }) => [path, content ?? ""])));
      })
      .catch((error) => console.error("[SlidesPane.deck] readFiles failed", error))
      .finally(() => {
        if (wanted) setReadDeck(deck);
      });
    return () => {
      wanted = false;
    };
  }, [deck]);
  const slides = useMemo(
    () => composeDeck(deck.notes.map((note) => ({ ...note, content: texts.get(note.path) ?? "" }))),
    [deck, texts],
  );

  if (readDeck !== deck && slides.length === 0) return <PaneMessage>Loading deck…</PaneMessage>;
  if (slides.length === 0) {
    return <PaneMessage>This deck has no notes with slide-ready content yet.</PaneMessage>;
  }
  return <SlideShow source={deck.id} slides={slides} name={deck.title} />;
}

interface SlideShowHandle {
  /** Shows the slide on which a line of the note stands, counted from 0. */
  goToLine(line: number): void;
}

interface SlideShowProps {
  ref?: Ref<SlideShowHandle>;
  /** Tells one show from another. */
  source: string;
  slides: readonly Slide[];
  /** What the file is called that they are saved in. */
  name: string;
}

function SlideShow({ ref, source, slides, name }: SlideShowProps) {
  const { current, goTo } = useCurrentSlide(source, slides.length);
  useImperativeHandle(ref, () => ({ goToLine: (line) => goTo(findSlide(slides, line)) }));
  const [isExporting, setIsExporting] = useState(false);
  useSlideKeys((step) => goTo(current + step));
  const pillPlaceRef = useRef<HTMLDivElement>(null);
  const isUnderDock = useIsUnderDock(pillPlaceRef);
  const slide = slides[current];

  async function exportSlides(): Promise<void> {
    setIsExporting(true);
    await saveSlides(slides, name, "SlidesPane.export");
    setIsExporting(false);
  }

  return (
    <div className={styles.show} data-above-dock={isUnderDock || undefined}>
      <div className={styles.slide} aria-live="polite">
        {slide && <SlideContent slide={slide} />}
      </div>
      <button
        type="button"
        className={styles.export}
        title="Export to PowerPoint (.pptx)"
        disabled={isExporting}
        onMouseDown={keepFocus} // else Space would press it again
        onClick={() => void exportSlides()}
      >
        {isExporting ? "Exporting…" : "Export to PowerPoint"}
      </button>
      <div ref={pillPlaceRef} className={styles.place}>
        <div className={styles.pill} data-slide-buttons>
          <button
            type="button"
            aria-label="Previous slide"
            title="Previous slide"
            disabled={current === 0}
            onMouseDown={keepFocus}
            onClick={() => goTo(current - 1)}
          >
            ‹
          </button>
          <span className={styles.counter}>
            {current + 1} / {slides.length}
          </span>
          <button
            type="button"
            aria-label="Next slide"
            title="Next slide"
            disabled={current === slides.length - 1}
            onMouseDown={keepFocus}
            onClick={() => goTo(current + 1)}
          >
            ›
          </button>
        </div>
      </div>
    </div>
  );
}

/** The place in a show. It goes back to the start when the number of slides changes, not when a word does. */
function useCurrentSlide(source: string, count: number) {
  const show = `${count} ${source}`;
  const [place, setPlace] = useState({ show, index: 0 });
  if (place.show !== show) setPlace({ show, index: 0 });
  const goTo = (index: number) =>
    setPlace({ show, index: Math.min(Math.max(index, 0), count - 1) });
  return { current: place.show === show ? place.index : 0, goTo };
}

/** What each show on the screen does with a step: one key leads through all of them. */
const shows = new Set<(step: number) => void>();

/** Calls back with 1 or -1 for the keys that lead through slides, wherever the focus is in the window. */
function useSlideKeys(onStep: (step: number) => void): void {
  const takeStep = useEffectEvent((step: number) => onStep(step));
  useEffect(() => {
    const show = (step: number) => takeStep(step);
    if (shows.size === 0) window.addEventListener("keydown", hearKey);
    shows.add(show);
    return () => {
      shows.delete(show);
      if (shows.size === 0) window.removeEventListener("keydown", hearKey);
    };
  }, []);
}

function hearKey(event: KeyboardEvent): void {
  const step = findStep(event);
  if (step === 0 || !isMeantForSlides(event)) return;
  event.preventDefault();
  for (const show of shows) show(step);
}

function findStep({ key, shiftKey }: KeyboardEvent): number {
  if (key === "ArrowRight" || key === "PageDown") return 1;
  if (key === "ArrowLeft" || key === "PageUp") return -1;
  if (key !== " ") return 0;
  return shiftKey ? -1 : 1;
}

/** Everybody else goes first: what has taken the key, a text, a dialog, a button that Space presses. */
function isMeantForSlides(event: KeyboardEvent): boolean {
  const { target, key, ctrlKey, altKey, metaKey } = event;
  if (event.defaultPrevented || ctrlKey || altKey || metaKey) return false;
  if (isTextField(target) || isPageCovered()) return false;
  const isPressing =
    key === " " &&
    target instanceof Element &&
    target.closest("button, summary, [role=button], [role=tab]") !== null;
  return !isPressing || target.closest("[data-slide-buttons]") !== null;
}
