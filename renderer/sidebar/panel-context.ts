import type { LinkIndex } from "../../shared/links/records";
import type { FileOrder, StudyTreeNode } from "../../shared/study";
import type { TabPath } from "../../shared/workspace";
import type { NoteSearchIndex, SearchHit } from "../notes/note-search";
import type { TopicFolder, TopicMembership } from "../notes/topics";
import type { FileActions } from "./note-menu";

/** What panels can ask of the window. Without one of the optional actions its button isn't drawn. */
export interface PanelActions {
  onOpenFile: (path: TabPath) => void;
  fileActions: FileActions;
  /** Keeps the names in a folder in this order. */
  onReorderChildren: (folderPath: string, names: readonly string[]) => void;
  onOpenChapter: (book: string, chapter: number) => void;
  /** Opens the Bible where it was read last. */
  onOpenBible: () => void;
  onOpenHeatmap?: () => void;
  onOpenTopicOverview?: (topicName: string) => void;
  onOpenTopicAsDeck?: (topicPath: string) => void;
  /** Opens the dialog in which packs are installed. */
  onOpenLibrary?: () => void;
  onLibrarySearchGraphUpdate?: (query: string, results: readonly SearchHit[]) => void;
  onLibrarySearchGraphClear?: () => void;
  onCreateCanvas?: () => void;
}

/**
 * What the window hands to the panel in the left column. The record is made anew at every drawing;
 * each list and function in it stays the same until it changes, so that typing in a note draws no
 * panel anew.
 */
export interface SidebarPanelContext extends PanelActions {
  /** Whether the column is open. */
  isShown: boolean;
  /** The open study's folder with all its notes. */
  studyRoot: StudyTreeNode;
  /** What the focused pane shows. */
  activeFilePath: TabPath | null;
  topics: readonly TopicFolder[];
  topicMembership: TopicMembership;
  /** The notes that belong to no topic, but for those in folders that have another use. */
  unfiledNotes: readonly StudyTreeNode[];
  allCanvases: readonly StudyTreeNode[];
  /** `null` until it has arrived. */
  linkIndex: Pick<LinkIndex, "fileMeta"> | null;
  /** `null` until every note has been taken in once; the other holds the notes of the Library. */
  searchIndex: NoteSearchIndex | null;
  librarySearchIndex: NoteSearchIndex | null;
  /** How often "Collapse all" and "Expand all" have been used. */
  collapseGeneration: number;
  expandGeneration: number;
  fileOrder: FileOrder;
}
