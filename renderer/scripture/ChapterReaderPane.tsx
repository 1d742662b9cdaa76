import { useCallback, useEffect, useEffectEvent, useState } from "react";
import type { VerseRef } from "../../shared/bible/records";
import { ChevronLeftIcon, ChevronRightIcon, IconButton } from "../ui/icons";
import styles from "./ChapterReaderPane.module.css";
import { ChapterText } from "./ChapterText";
import { ScripturePane } from "./ScripturePane";
import type { VerseSurroundings } from "./scripture-inputs";
import { BibleSearchResults } from "./search/BibleSearchResults";
import { SearchInputField } from "./search/SearchInputField";
import type { BibleSearchIndex, BibleSearchResult } from "./search/search-index";
import { TranslationPicker } from "./TranslationPicker";
import { useTabQuery } from "./useTabQuery";
import { useTranslation } from "./useTranslation";
import { translationLabelOf, useVerses } from "./useVerses";
import { VersesOrMessage } from "./VersesOrMessage";
import type { VerseActions } from "./verse-actions";

interface ChapterReaderPaneProps extends VerseSurroundings, VerseActions {
  /** Of the pane. */
  groupId: string;
  /** Its canonical name. */
  book: string;
  chapter: number;
  /** `null` while it is built, and the search field waits. */
  bibleSearchIndex: BibleSearchIndex | null;
  /** What stands in the search field of this chapter's tab. */
  searchQuery: string;
  onSearchQueryChange?: (text: string) => void;
  /** Hears of each search with all that it has found. */
  onBibleSearchGraphUpdate?: (query: string, results: readonly BibleSearchResult[]) => void;
  /** Hears that nothing is searched here. */
  onBibleSearchGraphClear?: () => void;
  onOpenChapter: (book: string, chapter: number) => void;
  onOpenNote?: (path: string) => void;
}

/** A chapter to read, to quote and to mark. While words stand in its search field, their verses. */
export function ChapterReaderPane({
  groupId,
  book,
  chapter,
  bibleSearchIndex,
  searchQuery,
  onSearchQueryChange,
  onBibleSearchGraphUpdate,
  onBibleSearchGraphClear,
  onOpenChapter,
  ...shared
}: ChapterReaderPaneProps) {
  const { translationId, translations, chooseTranslation } = useTranslation();
  const translation = translations.find(({ id }) => id === translationId);
  const reading = useVerses({ book, chapter }, translationId);
  const title = `${book} ${chapter}`;
  const [settledQuery, settleQuery] = useTabQuery(title, searchQuery);
  const isSearching = settledQuery.trim() !== "";
  const clearGraph = useEffectEvent(() => onBibleSearchGraphClear?.());
  useEffect(() => {
    if (!isSearching) clearGraph();
  }, [isSearching]);

  /** Of a search hit, until its chapter is there. */
  const [foundVerse, setFoundVerse] = useState<VerseRef | null>(null);
  const forgetFoundVerse = useCallback(() => setFoundVerse(null), []);
  function openHit(ref: VerseRef): void {
    onSearchQueryChange?.("");
    settleQuery("");
    setFoundVerse(ref);
    onOpenChapter(ref.book, ref.chapter);
  }

  const header = (
    <>
      <h1 className={`qm-one-line ${styles.title}`}>{title}</h1>
      <div className={styles.steps} data-resting={isSearching || undefined}>
        <IconButton
          title={chapter > 1 ? `Previous chapter (${book} ${chapter - 1})` : "First chapter"}
          aria-label="Previous chapter"
          disabled={chapter <= 1}
          onClick={() => onOpenChapter(book, chapter - 1)}
        >
          <ChevronLeftIcon />
        </IconButton>
        <IconButton
          title={`Next chapter (${book} ${chapter + 1})`}
          aria-label="Next chapter"
          onClick={() => onOpenChapter(book, chapter + 1)}
        >
          <ChevronRightIcon />
        </IconButton>
      </div>
      <TranslationPicker
        translations={translations}
        translationId={translationId}
        onChange={chooseTranslation}
        shownLabel={translationLabelOf(reading)}
      />
      <div className={styles.search}>
        <SearchInputField
          query={searchQuery}
          onChange={(text) => onSearchQueryChange?.(text)}
          disabled={bibleSearchIndex === null}
        />
      </div>
    </>
  );
  return (
    <ScripturePane header={header}>
      {isSearching && (
        <BibleSearchResults
          {...shared}
          index={bibleSearchIndex}
          query={settledQuery}
          onOpenVerse={openHit}
          onBibleSearchGraphUpdate={onBibleSearchGraphUpdate}
        />
      )}
      <div className={styles.chapter} hidden={isSearching}>
        <VersesOrMessage reading={reading} what="chapter" translation={translation}>
          {(verses, key) => (
            <ChapterText
              key={key}
              {...shared}
              groupId={groupId}
              verses={verses}
              isHidden={isSearching}
              foundVerse={foundVerse}
              onFoundVerseShown={forgetFoundVerse}
            />
          )}
        </VersesOrMessage>
      </div>
    </ScripturePane>
  );
}
