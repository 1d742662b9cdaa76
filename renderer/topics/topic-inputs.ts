import type { BibleBook, VerseRef } from "../../shared/bible/records";
import type { TabPath } from "../../shared/workspace";
import type { TopicFolder, TopicMembership } from "../notes/topics";
import type { Store } from "../stores/store";
import type { TabContent } from "../workspace/reducer";

/** What the window gives to the topics' pages, the same for as long as it lives. */
export interface TopicInputs {
  /** What belongs to which topic. Before there is a `noteIndex` no topic is known. */
  studyNotes: Store<{
    noteIndex: unknown;
    topics: readonly TopicFolder[];
    topicMembership: TopicMembership;
  }>;
  /** Reads the notes' texts on disk: another function whenever one has changed. */
  savedTexts: Store<(path: string) => string | null>;
  /** Has the texts of open notes, unsaved changes included. */
  workspace: Store<{ contents: ReadonlyMap<TabPath, TabContent> }>;
  /** The book table, empty until it has been read. */
  books: Store<readonly BibleBook[]>;
  onOpenFile: (path: string) => void;
  onOpenVerse: (ref: VerseRef) => void;
  /** Creates a note in a folder and opens it. */
  onCreateNoteInTopic: (folderPath: string) => void;
  /** Shows the books of the Bible in the left column. */
  onFindVerse: () => void;
}
