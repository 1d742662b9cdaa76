import { useEffect } from "react";
import { AddToTopicPicker } from "../../dialogs/AddToTopicPicker";
import { type Store, useStore } from "../../stores/store";
import type { createVerses } from "../actions/verses";
import type { StudyNotesState } from "../study/study-notes";

interface VerseFilingProps {
  verses: ReturnType<typeof createVerses>;
  studyNotes: Store<StudyNotesState>;
}

/** Asks for a topic while verses wait to be filed. It goes with the study. */
export function VerseFiling({ verses, studyNotes }: VerseFilingProps) {
  const captured = useStore(verses.capture);
  const { topics } = useStore(studyNotes);
  useEffect(() => verses.handleCancelVerseCapture, [verses]);
  return (
    captured && (
      <AddToTopicPicker
        verseRef={captured.ref}
        topics={topics}
        onCancel={verses.handleCancelVerseCapture}
        onSelect={(choice) => verses.handleCommitVerseCapture(captured, choice)}
      />
    )
  );
}
