import type { TabPath } from "../../shared/workspace";
import type { NoteMedia } from "../editor/media/note-media";
import type { NoteActions } from "../editor/note-actions";
import type { NotePreviews } from "../editor/rewrite/passage-rewrite";
import type { OpenNote } from "../notes/open-note";
import type { OpenNotes } from "../notes/open-notes";
import type { AppCommand } from "../ui/app-command";
import type { NoteViews } from "./note-views";
import type { SaveProblemActions } from "./SaveProblemBar";

/** What the window gives to its note panes, the same for as long as it lives. */
export interface NoteInputs {
  notes: Pick<OpenNotes, "find"> & NotePreviews;
  views: NoteViews;
  saveProblemActions: SaveProblemActions<OpenNote>;
  getStudyPath: () => string;
  /** What "/" offers in a note. */
  slashCommands: readonly AppCommand[];
  noteActions: NoteActions;
  media: NoteMedia;
  onOpenWikilink: (groupId: string, link: string, newTab: boolean) => void;
  /** Renames a note. What fails has been reported when it fails here. */
  onRenameFile: (path: TabPath, newName: string) => Promise<void>;
  /** Caret and scroll stand again where they were when the group left the note. */
  onRestored: (groupId: string) => void;
}
