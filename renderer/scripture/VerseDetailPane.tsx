import type { VerseRef } from "../../shared/bible/records";
import { formatVerseSpec } from "../../shared/bible/verse-texts";
import { ScripturePane, ScriptureText } from "./ScripturePane";
import { TranslationPicker } from "./TranslationPicker";
import { useTranslation } from "./use-translation";
import { translationLabelOf, useVerses } from "./use-verses";
import styles from "./VerseDetailPane.module.css";
import { VersesOrMessage } from "./VersesOrMessage";

export interface VerseDetailPaneProps {
  /** A verse or a run within its chapter. */
  verseRef: VerseRef;
  /** Left out, the page doesn't offer it. */
  onAddToTopic?: (ref: VerseRef) => void;
}

/** A passage alone, as a link leads to it. */
export function VerseDetailPane({ verseRef, onAddToTopic }: VerseDetailPaneProps) {
  const { translationId, translations, chooseTranslation } = useTranslation();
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
        fallbackLabel={translationLabelOf(reading)}
      />
    </>
  );
  return (
    <ScripturePane header={header}>
      <VersesOrMessage reading={reading} what="verse">
        {(verses) => (
          <ScriptureText>
            <div className={styles.verses}>
              {verses.map(({ verse, text }) => (
                <p key={verse}>
                  <sup className={styles.number}>{verse}</sup>
                  {text}
                </p>
              ))}
            </div>
          </ScriptureText>
        )}
      </VersesOrMessage>
    </ScripturePane>
  );
}

function formatRangeLabel({ verse, endVerse }: VerseRef): string {
  const isRun = endVerse !== undefined && endVerse !== verse;
  return isRun ? `Verses ${verse}-${endVerse}` : `Verse ${verse}`;
}
