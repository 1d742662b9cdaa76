import type { BibleBook, BibleVerse, VerseRef } from "../../shared/bible/records";
import type { TabPath } from "../../shared/workspace";
import type { Store } from "../stores/store";
import type { VerseHighlightMap } from "./highlights";
import type { BibleSearchIndex, BibleSearchResult } from "./search/search-index";
import type { VerseActions } from "./verse-actions";
import type { VerseCitations } from "./verse-citations";

/** What belongs to verses beyond their text. */
export interface VerseSurroundings {
  /** `null` until the notes have been read. */
  citations: VerseCitations | null;
  highlights: VerseHighlightMap;
  /** The references that notes of the active topic cite, as `formatVerseSpec` writes them. */
  activeTopicVerses: ReadonlySet<string>;
}

/** What all Scripture tabs show, worked out once for all of them. A new record draws them anew. */
export interface ScriptureState extends VerseSurroundings {
  /** That of the chosen translation; `null` while it is built. */
  bibleSearchIndex: BibleSearchIndex | null;
  /** What stands in the search field of each chapter's tab. */
  searchQueries: ReadonlyMap<TabPath, string>;
  /** By tab group, the name of the note that verses of its reader are inserted into. */
  insertTargetLabels: ReadonlyMap<string, string>;
}

/** What the window gives to its Scripture tabs, the same for as long as it lives. */
export interface ScriptureInputs
  extends Pick<VerseActions, "onCaptureVerse" | "onCopyVerse" | "onHighlightVerse"> {
  state: Store<ScriptureState>;
  /** The book table, empty until it has been read. */
  books: Store<readonly BibleBook[]>;
  /** Puts verses of the group's reader into the note that `insertTargetLabels` names. */
  onInsertVerse?: (groupId: string, ref: VerseRef, verses: BibleVerse[]) => void;
  onSearchQueryChange?: (path: TabPath, text: string) => void;
  /** Draws what a group's reader has found as a graph beside it. */
  onBibleSearchGraphUpdate?: (
    groupId: string,
    query: string,
    results: readonly BibleSearchResult[],
  ) => void;
  /** The group's reader shows no search. */
  onBibleSearchGraphClear?: (groupId: string) => void;
  onOpenChapter: (book: string, chapter: number) => void;
  onOpenNote?: (path: string) => void;
  /** Files a reference under a topic, without a quote. */
  onAddToTopic?: (ref: VerseRef) => void;
}
