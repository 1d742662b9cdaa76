import { memo, useMemo, useState } from "react";
import type { FileOrder, StudyTreeNode } from "../../../shared/study";
import type { LeftSidebarPanel } from "../../../shared/workspace";
import { listUnfiledNotes } from "../../notes/unfiled-notes";
import type { SidebarPanelContext } from "../../sidebar/panel-context";
import { findPanel } from "../../sidebar/panels";
import type { StudyNotesState } from "../study/study-notes";
import type { LayoutActions } from "./StudyLayout";

/** What the window knows of the open study, each part the same until it changes. */
export interface StudyContents extends Pick<SidebarPanelContext, "studyRoot" | "linkIndex"> {
  canvases: readonly StudyTreeNode[];
  studyNotes: StudyNotesState;
  fileOrder: FileOrder;
}

export interface LeftPanelProps
  extends StudyContents,
    Pick<SidebarPanelContext, "activeFilePath" | "collapseGeneration" | "expandGeneration"> {
  isOpen: boolean;
  panel: LeftSidebarPanel;
  /** The same for as long as the window lives. */
  actions: LayoutActions;
}

/** The panel of the left column. While that is closed it rests as it was, whatever changes. */
export const LeftPanel = memo(
  function LeftPanel({ isOpen, panel, canvases, studyNotes, actions, ...others }: LeftPanelProps) {
    const [hasOpened, setHasOpened] = useState(isOpen);
    if (isOpen && !hasOpened) setHasOpened(true);
    const { noteIndex, topics, topicMembership, searchIndex, librarySearchIndex } = studyNotes;
    const unfiledNotes = useMemo(
      () => (noteIndex && hasOpened ? listUnfiledNotes(noteIndex, topicMembership) : []),
      [noteIndex, topicMembership, hasOpened],
    );
    if (!hasOpened) return null; // nobody has seen it yet
    return findPanel(panel).render({
      ...actions,
      ...others,
      isShown: isOpen,
      allCanvases: canvases,
      topics,
      topicMembership,
      unfiledNotes,
      searchIndex,
      librarySearchIndex,
    });
  },
  (before, now) => !before.isOpen && !now.isOpen,
);
