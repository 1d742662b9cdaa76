import type { BibleBook } from "../../../shared/bible/records";
import type { LastingLinkIndex } from "../../../shared/links/records";
import type { NoteViews } from "../../note-pane/note-views";
import { makeTopicVerseCollector } from "../../notes/topic-verses";
import { parseHighlights, type VerseHighlightMap } from "../../scripture/highlights";
import { listInsertTargetLabels } from "../../scripture/insert-target";
import { forgetClosedTabs } from "../../scripture/reading-places";
import type { Scripture } from "../../scripture/scripture";
import type { Store } from "../../stores/store";
import type { Workspace } from "../../workspace/workspace";
import type { Recents } from "../study/recents";
import type { Study } from "../study/study";
import { highlightsKey } from "../study/study-items";
import type { StudyNotes } from "../study/study-notes";

interface ScriptureStateDeps {
  scripture: Scripture;
  workspace: Workspace;
  study: Pick<Study, "getState" | "subscribe">;
  recents: Pick<Recents, "subscribe">;
  studyNotes: Pick<StudyNotes, "getState" | "subscribe" | "textOf">;
  /** The book table, empty until it has been read. */
  books: Store<readonly BibleBook[]>;
  linkIndex: Store<Pick<LastingLinkIndex, "fileMeta"> | null>;
  /** The topic whose page was focused last. */
  activeTopic: Store<string | null>;
  /** The group in which a note was focused last. */
  lastEditorGroup: Store<string | null>;
  views: Pick<NoteViews, "editors">;
  storage: Pick<Storage, "getItem">;
}

/** Tells the Scripture tabs what the rest of the window knows, for as long as the window lives. */
export function followForScripture({
  scripture,
  workspace,
  study,
  recents,
  studyNotes,
  books,
  linkIndex,
  activeTopic,
  lastEditorGroup,
  views,
  storage,
}: ScriptureStateDeps): void {
  let studyPath: string | null = null;
  function followStudy(): void {
    const path = study.getState().root?.path ?? null;
    if (path === studyPath) return;
    studyPath = path;
    showHighlights();
  }

  function showHighlights(): void {
    const highlights = studyPath === null ? {} : readHighlights(storage, studyPath);
    scripture.update({ highlights: highlights ?? {} });
  }

  function followPanes(): void {
    const { root } = workspace.getState();
    forgetClosedTabs(root);
    const labels = listInsertTargetLabels(
      root,
      lastEditorGroup.getState(),
      views.editors.getState(),
    );
    const before = scripture.getState().insertTargetLabels;
    if (!isSame(labels, before)) scripture.update({ insertTargetLabels: labels });
  }

  let collectTopicVerses = makeTopicVerseCollector(books.getState());
  function followTopic(): void {
    const members = studyNotes.getState().topicMembership.get(activeTopic.getState() ?? "") ?? [];
    const verses = new Set(collectTopicVerses(members, studyNotes.textOf).map(({ key }) => key));
    const before = scripture.getState().activeTopicVerses;
    if (!isSame(verses, before)) scripture.update({ activeTopicVerses: verses });
  }

  function followNotes(): void {
    const { inlineRefs } = studyNotes.getState();
    void scripture.setNotes(linkIndex.getState(), inlineRefs, books.getState());
  }

  study.subscribe(followStudy);
  recents.subscribe(showHighlights); // which move along with a renamed study
  addEventListener("storage", showHighlights); // another page has changed something
  workspace.subscribe(followPanes);
  lastEditorGroup.subscribe(followPanes);
  views.editors.subscribe(followPanes);
  activeTopic.subscribe(followTopic);
  linkIndex.subscribe(followNotes);
  studyNotes.subscribe(() => {
    followTopic();
    followNotes();
  });
  books.subscribe(() => {
    collectTopicVerses = makeTopicVerseCollector(books.getState());
    followTopic();
    followNotes();
  });
}

/** The highlights of a study as they are stored; `null` when the browser refuses its storage. */
export function readHighlights(
  storage: Pick<Storage, "getItem">,
  studyPath: string,
): VerseHighlightMap | null {
  try {
    return parseHighlights(storage.getItem(highlightsKey(studyPath)));
  } catch {
    return null;
  }
}

/** So that a save or a click that changes none of it has no tab drawn anew. */
function isSame(a: Iterable<unknown>, b: Iterable<unknown>): boolean {
  return JSON.stringify(Array.from(a)) === JSON.stringify(Array.from(b));
}
