import type { VerseRef } from "../../shared/bible/records";
import { useStore } from "../stores/store";
import { bibleChapterToPath } from "../workspace/tab-paths";
import { ChapterReaderPane } from "./ChapterReaderPane";
import type { ScriptureInputs } from "./scripture-inputs";
import { VerseDetailPane } from "./VerseDetailPane";

interface ChapterTabProps {
  groupId: string;
  book: string;
  chapter: number;
  scripture: ScriptureInputs;
}

/** The chapter reader with what the window knows at the moment. */
export function ChapterTab({ groupId, book, chapter, scripture }: ChapterTabProps) {
  const { state, onInsertVerse, onSearchQueryChange, ...others } = scripture;
  const { onBibleSearchGraphUpdate, onBibleSearchGraphClear, ...actions } = others;
  const { searchQueries, insertTargetLabels, ...shared } = useStore(state);
  const path = bibleChapterToPath(book, chapter);
  return (
    <ChapterReaderPane
      {...shared}
      {...actions}
      groupId={groupId}
      book={book}
      chapter={chapter}
      insertTargetLabel={insertTargetLabels.get(groupId) ?? null}
      onInsertVerse={(ref, verses) => onInsertVerse?.(groupId, ref, verses)}
      searchQuery={searchQueries.get(path) ?? ""}
      onSearchQueryChange={(text) => onSearchQueryChange?.(path, text)}
      onBibleSearchGraphUpdate={(query, results) =>
        onBibleSearchGraphUpdate?.(groupId, query, results)
      }
      onBibleSearchGraphClear={() => onBibleSearchGraphClear?.(groupId)}
    />
  );
}

interface VerseTabProps {
  groupId: string;
  verseRef: VerseRef;
  scripture: ScriptureInputs;
}

export function VerseTab({ groupId, verseRef, scripture }: VerseTabProps) {
  return (
    <VerseDetailPane groupId={groupId} verseRef={verseRef} onAddToTopic={scripture.onAddToTopic} />
  );
}
