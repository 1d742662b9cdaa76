/** What the window does with other notes from within one. */
export interface NoteActions {
  onMoveSelectionToNewNote: () => void;
  onInsertAnotherNoteHere: () => void;
  onLinkSelectionToNote: () => void;
}
