import type { TabPath } from "../../../shared/workspace";
import type { AtlasInputs } from "../../atlas/AtlasTab";
import type { CanvasInputs } from "../../canvas/CanvasTab";
import type { GraphInputs } from "../../graph/GraphHost";
import type { NoteRecorder } from "../../media/recording/note-recorder";
import type { NoteInputs } from "../../note-pane/note-inputs";
import type { ScriptureInputs } from "../../scripture/scripture-inputs";
import type { SearchGraphInputs } from "../../search-graph/SearchGraphTabs";
import type { DeckInputs } from "../../slides/DeckTab";
import type { TopicInputs } from "../../topics/topic-inputs";
import type { Workspace } from "../workspace";

/**
 * What strips and panes can ask of the window, and what their views need of it. One record goes
 * unchanged to all of them: build it once, as each new one draws every pane anew.
 */
export interface PaneInputs {
  /** Has the notes' texts: each pane follows the one that it shows. */
  workspace: Workspace;
  /** Their bars stand over the panes. */
  recorders: readonly NoteRecorder[];
  onFocusGroup: (groupId: string) => void;
  /** After a press the keys go on in the note. Who comes with the keyboard stays in the strip. */
  onActivateTab: (groupId: string, path: TabPath, isPressed: boolean) => void;
  onCloseTab: (groupId: string, path: TabPath) => void;
  onTogglePinTab: (groupId: string, path: TabPath) => void;
  onNavigateBack: (groupId: string) => void;
  onNavigateForward: (groupId: string) => void;
  onCloseGroup: (groupId: string) => void;
  onResizeSplit: (splitId: string, sizes: [number, number]) => void;

  /**
   * Reads a note's text, unless it is there or on its way. A pane asks for the note that it shows,
   * however that came there: a neighbour closed, a layout was restored, a tab was dragged away.
   */
  loadFileContent: (path: TabPath) => void;
  /** What notes are shown and written with. */
  note: NoteInputs;
  /** Creates a note at the study's root and opens it in the group. */
  onNewTab: (groupId: string) => void;
  /** Creates a note in a folder and opens it. */
  onNewNoteInFolder: (folderPath: string) => void;
  /** Asks for a name and creates a topic. Left out, empty panes don't offer it. */
  onCreateTopic?: () => void;
  /** Opens the Bible where it was read last. Left out, empty panes don't offer it. */
  onOpenBible?: () => void;
  /** What chapters and verses show beside their text, and what can be done with them. */
  scripture: ScriptureInputs;
  atlas: AtlasInputs;
  graph: GraphInputs;
  canvas: CanvasInputs;
  searchGraphs: SearchGraphInputs;
  decks: DeckInputs;
  /** What the pages of topics show and open. */
  topics: TopicInputs;
}
