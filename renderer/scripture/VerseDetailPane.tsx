import { useRef, useState } from "react";
import type { BibleVerse, VerseRef } from "../../shared/bible/records";
import { formatVerseSpec } from "../../shared/bible/verse-texts";
import { bibleRefToPath } from "../workspace/tab-paths";
import { keepReadingPlace, nameTab, useReadingPlace } from "./reading-places";
import { ScripturePane, ScriptureText } from "./ScripturePane";
import { TranslationPicker } from "./TranslationPicker";
import { useTranslation } from "./useTranslation";
import { translationLabelOf, useVerses } from "./useVerses";
import styles from "./VerseDetailPane.module.css";
import { VersesOrMessage } from "./VersesOrMessage";

interface VerseDetailPaneProps {
  /** Of the pane. */
  groupId: string;
  /** A verse or a run within its chapter. */
  verseRef: VerseRef;
  /** Left out, the page doesn't offer it. */
  onAddToTopic?: (ref: VerseRef) => void;
}

/** A passage alone, as a link leads to it. */
export function VerseDetailPane({ groupId, verseRef, onAddToTopic }: VerseDetailPaneProps) {
  const { translationId, translations, chooseTranslation } = useTranslation();
  const translation = translations.find(({ id }) => id === translationId);
  const reading = useVerses(verseRef, translationId);
  const { book, chapter } = verseRef;
  const header = (
    <>
      <div className={styles.place}>
        <nav aria-label="Breadcrumb">
          <ol className={styles.breadcrumb}>
            <li>Bible</li>
            <li>{book}</li>
            <li>Chapter {chapter}</li>
            <li>{formatRangeLabel(verseRef)}</li>
          </ol>
        </nav>
        <h1 className={styles.title}>{formatVerseSpec(verseRef)}</h1>
      </div>
      {onAddToTopic && (
        <button
          type="button"
          className="qm-button"
          title="Add this verse to a topic"
          onClick={() => onAddToTopic(verseRef)}
        >
          <span aria-hidden="true">+</span> Add to topic
        </button>
      )}
      <TranslationPicker
        translations={translations}
        translationId={translationId}
        onChange={chooseTranslation}
        shownLabel={translationLabelOf(reading)}
      />
    </>
  );
  return (
    <ScripturePane header={header}>
      <VersesOrMessage reading={reading} what="verse" translation={translation}>
        {(verses, key) => (
          <PassageText key={key} tab={nameTab(groupId, bibleRefToPath(verseRef))} verses={verses} />
        )}
      </VersesOrMessage>
    </ScripturePane>
  );
}

interface PassageTextProps {
  /** As `nameTab` has it: one's place in the passage is kept for each. */
  tab: string;
  verses: BibleVerse[];
}

function PassageText({ tab: openTab, verses }: PassageTextProps) {
  const [tab] = useState(openTab); // the pane may be at the next passage while this one still shows
  const scrollerRef = useRef<HTMLDivElement>(null);
  useReadingPlace(tab, scrollerRef);
  return (
    <ScriptureText
      ref={scrollerRef}
      onScroll={({ currentTarget }) => keepReadingPlace(tab, currentTarget)}
    >
      <div className={styles.verses}>
        {verses.map(({ verse, text }) => (
          <p key={verse} data-verse={verse} dir="auto">
            <sup className={styles.number}>{verse}</sup>
            {text}
          </p>
        ))}
      </div>
    </ScriptureText>
  );
}

function formatRangeLabel({ verse, endVerse }: VerseRef): string {
  const isRun = endVerse !== undefined && endVerse !== verse;
  return isRun ? `Verses ${verse}-${endVerse}` : `Verse ${verse}`;
}
