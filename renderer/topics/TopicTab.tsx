import { type ReactNode, useCallback, useDeferredValue } from "react";
import { usePartOf, useStore } from "../stores/store";
import { TopicOverviewPane } from "./TopicOverviewPane";
import type { TopicInputs } from "./topic-inputs";

interface TopicTabProps {
  topicName: string;
  inputs: TopicInputs;
  /** Stands in its place when the study has no such topic. */
  emptyPane: ReactNode;
}

/** A topic's page with what the window knows at the moment. */
export function TopicTab({ topicName, inputs, emptyPane }: TopicTabProps) {
  const { studyNotes, savedTexts, workspace, books, ...actions } = inputs;
  const isStudyKnown = usePartOf(studyNotes, ({ noteIndex }) => noteIndex !== null);
  const topic = usePartOf(studyNotes, ({ topics }) =>
    topics.find(({ name }) => name === topicName),
  );
  const members = usePartOf(studyNotes, ({ topicMembership }) => topicMembership.get(topicName));
  const bookTable = useStore(books);

  const readSaved = useStore(savedTexts);
  const openTexts = usePartOf(workspace, ({ contents }) => contents);
  const contentFor = useCallback(
    (path: string) => openTexts.get(path)?.content ?? readSaved(path),
    [openTexts, readSaved],
  );
  const settledContentFor = useDeferredValue(contentFor); // typing goes first, the page follows

  if (isStudyKnown && !topic) return emptyPane;
  if (!topic || !members) return null; // for a moment, while the study opens
  return (
    <TopicOverviewPane
      topic={topic}
      members={members}
      contentFor={settledContentFor}
      books={bookTable}
      {...actions}
    />
  );
}
