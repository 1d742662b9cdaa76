import type { BibleBook } from "../../../shared/bible/records";
import type { Api } from "../../../shared/bridge-contract";
import type { LastingLinkIndex } from "../../../shared/links/records";
import type { NoteViews } from "../../note-pane/note-views";
import { Scripture } from "../../scripture/scripture";
import type { ScriptureInputs } from "../../scripture/scripture-inputs";
import { BibleSearch } from "../../scripture/search/bible-search";
import type { Store } from "../../stores/store";
import { copyToClipboard } from "../../ui/clipboard";
import { typeAhead } from "../../ui/held-letters";
import type { Workspace } from "../../workspace/workspace";
import type { createChapters } from "../actions/chapters";
import type { Opening } from "../actions/opening";
import { createVerses } from "../actions/verses";
import { followLastEditorGroup } from "../study/last-editor-group";
import type { Recents } from "../study/recents";
import type { Study } from "../study/study";
import type { StudyNotes } from "../study/study-notes";
import { followForScripture } from "./scripture-state";

interface ScriptureDeps {
  backEnd: Pick<Api, "bible" | "study">;
  workspace: Workspace;
  study: Study;
  recents: Recents;
  studyNotes: StudyNotes;
  views: NoteViews;
  opening: Opening;
  /** What opens chapters. */
  chapters: Pick<ReturnType<typeof createChapters>, "handleOpenChapter">;
  /** The book table, empty until it has been read. */
  books: Store<readonly BibleBook[]>;
  linkIndex: Store<Pick<LastingLinkIndex, "fileMeta"> | null>;
  /** The topic whose page was focused last. */
  activeTopic: Store<string | null>;
  storage: Pick<Storage, "getItem" | "setItem">;
}

/** What the window's Scripture tabs know and can do. */
export function createScripture(deps: ScriptureDeps) {
  const { backEnd, chapters } = deps;
  const scripture = new Scripture();
  const search = new BibleSearch(backEnd.bible);
  search.subscribe(() => scripture.update({ bibleSearchIndex: search.getState() }));
  const lastEditorGroup = followLastEditorGroup(deps.workspace);
  followForScripture({ ...deps, scripture, lastEditorGroup });
  const verses = createVerses({
    ...deps,
    backEnd: backEnd.study,
    scripture,
    lastEditorGroup,
    copyToClipboard,
    typeAhead,
  });

  const inputs: ScriptureInputs = {
    state: scripture,
    books: deps.books,
    onCaptureVerse: verses.handleCaptureVerse,
    onCopyVerse: (ref, records) => void verses.handleCopyVerse(ref, records),
    onInsertVerse: verses.handleInsertVerse,
    onHighlightVerse: verses.handleHighlightVerse,
    onAddToTopic: verses.handleRequestAddVerseToTopic,
    onSearchQueryChange: verses.handleBibleSearchQueryChange,
    onOpenChapter: (book, chapter) => void chapters.handleOpenChapter(book, chapter),
  };
  return { inputs, verses, search };
}
