import { memo, useCallback, useEffect, useMemo, useRef } from "react";
import { basename } from "../../../shared/paths";
import type { StudyTreeNode } from "../../../shared/study";
import { withUnseenNames } from "../../notes/file-order";
import type { TopicFolder, TopicMembership } from "../../notes/topics";
import type { ContextMenuItem } from "../../ui/context-menu/items";
import { useRowMenu } from "../../ui/context-menu/useRowMenu";
import { ButtonRows } from "../../ui/list/ButtonRows";
import { PanelSurface } from "../../ui/panel/PanelSurface";
import { LibrarySection, type LibrarySectionProps } from "../library/LibrarySection";
import { noteMenu } from "../note-menu";
import type { PanelActions } from "../panel-context";
import rowStyles from "../rows.module.css";
import { SectionLabel } from "../SectionLabel";
import { useExclusion } from "../useExclusion";
import { type MenuTarget, NoteList, type NoteListInputs } from "./NoteList";
import styles from "./TopicsPanel.module.css";
import { TopicsReorderableList } from "./TopicsReorderableList";

interface TopicsPanelProps
  extends Omit<NoteListInputs, "onContext">,
    Omit<LibrarySectionProps, "studyRoot">,
    Pick<PanelActions, "onOpenTopicOverview" | "onOpenTopicAsDeck"> {
  studyRootDir: StudyTreeNode;
  topics: readonly TopicFolder[];
  membership: TopicMembership;
  /** The notes that belong to no topic. */
  unfiled: readonly StudyTreeNode[];
  /** While the study is being read. */
  indexing: boolean;
  collapseGeneration: number;
  expandGeneration: number;
}

/** The study's notes: first those without a topic, then each topic's, then the Library. */
export const TopicsPanel = memo(function TopicsPanel({
  studyRootDir,
  topics,
  membership,
  unfiled,
  indexing,
  collapseGeneration,
  expandGeneration,
  onOpenTopicOverview,
  onOpenTopicAsDeck,
  onOpenLibraryModal,
  librarySearchIndex,
  onLibrarySearchGraphUpdate,
  onLibrarySearchGraphClear,
  fileActions,
  ...inputs
}: TopicsPanelProps) {
  const { studyRoot, activePath, onOpenFile } = inputs;
  const shown = useShownNotes({ ...inputs, topics, membership, unfiled });
  const { openMenu, portal } = useRowMenu(({ kind, path }: MenuTarget) =>
    kind === "note"
      ? noteMenu(path, fileActions)
      : listTopicItems(path, { fileActions, onOpenTopicOverview, onOpenTopicAsDeck }),
  );
  /** Whether the person has just seen that there are no topics. */
  const hadNone = useRef(false);
  useEffect(() => {
    hadNone.current = !indexing && topics.length === 0;
  });
  const lists = {
    ...inputs,
    onReorderChildren: shown.onReorderChildren,
    onContext: openMenu,
  };

  if (indexing && topics.length === 0) {
    return (
      <PanelSurface label="Notes">
        <p className={`${rowStyles.message} ${styles.indexing}`}>Indexing notes…</p>
      </PanelSurface>
    );
  }
  return (
    <PanelSurface label="Notes">
      <ButtonRows>
        {shown.unfiled.length > 0 && (
          <NoteList
            {...lists}
            label="Notes"
            listId={`topics:unfiled:${studyRoot}`}
            folderPath={studyRoot}
            files={shown.unfiled}
            indent="flat"
          />
        )}
        <SectionLabel>Topics</SectionLabel>
        {topics.length === 0 ? (
          <p className={rowStyles.message}>
            No topics yet. Use the folder icon above to make one — it lives under{" "}
            <span className={styles.folder}>Topics/</span>.
          </p>
        ) : (
          <TopicsReorderableList
            {...lists}
            topics={shown.topics}
            membership={shown.membership}
            hadNone={hadNone}
            collapseGeneration={collapseGeneration}
            expandGeneration={expandGeneration}
            onOpenOverview={onOpenTopicOverview}
          />
        )}
      </ButtonRows>
      <LibrarySection
        studyRoot={studyRootDir}
        activePath={activePath}
        onOpenFile={onOpenFile}
        onOpenLibraryModal={onOpenLibraryModal}
        fileActions={fileActions}
        librarySearchIndex={librarySearchIndex}
        onLibrarySearchGraphUpdate={onLibrarySearchGraphUpdate}
        onLibrarySearchGraphClear={onLibrarySearchGraphClear}
      />
      {portal}
    </PanelSurface>
  );
});

/** All but the excluded notes, and how those that show are put into another order. */
function useShownNotes({
  studyRoot,
  topics,
  membership,
  unfiled,
  fileOrder,
  onReorderChildren,
}: Pick<TopicsPanelProps, "topics" | "membership" | "unfiled"> &
  Omit<NoteListInputs, "onContext">) {
  const isExcluded = useExclusion(studyRoot);
  const shown = useMemo(() => {
    if (!isExcluded) return { topics, membership, unfiled };
    const pickShown = <Entry extends { path: string }>(entries: readonly Entry[]) => {
      const shown = entries.filter(({ path }) => !isExcluded(path));
      return shown.length < entries.length ? shown : (entries as Entry[]); // so its list can rest
    };
    return {
      topics: pickShown(topics),
      membership: new Map(Array.from(membership, ([topic, notes]) => [topic, pickShown(notes)])),
      unfiled: pickShown(unfiled),
    };
  }, [isExcluded, topics, membership, unfiled]);
  const reorderShown = useCallback(
    (folder: string, names: readonly string[]) =>
      onReorderChildren(folder, withUnseenNames(fileOrder, studyRoot, folder, names)),
    [onReorderChildren, fileOrder, studyRoot],
  );
  return { ...shown, onReorderChildren: isExcluded ? reorderShown : onReorderChildren };
}

type TopicMenuActions = Pick<
  PanelActions,
  "fileActions" | "onOpenTopicOverview" | "onOpenTopicAsDeck"
>;

function listTopicItems(
  path: string,
  { fileActions, onOpenTopicOverview, onOpenTopicAsDeck }: TopicMenuActions,
): ContextMenuItem[] {
  const items: ContextMenuItem[] = [];
  if (onOpenTopicOverview) {
    const onSelect = () => onOpenTopicOverview(basename(path));
    items.push({ label: "Open overview", onSelect }, { kind: "separator" });
  }
  if (onOpenTopicAsDeck) {
    const onSelect = () => onOpenTopicAsDeck(path);
    items.push({ label: "Open as slide deck", onSelect }, { kind: "separator" });
  }
  return [
    ...items,
    { label: "New note in topic", onSelect: () => fileActions.onNewNoteInFolder(path) },
    { label: "New subfolder", onSelect: () => fileActions.onNewFolderInFolder(path) },
    { kind: "separator" },
    { label: "Rename topic…", onSelect: () => fileActions.onRenameFolder(path) },
    { label: "Delete topic", kind: "danger", onSelect: () => fileActions.onDelete(path) },
    { kind: "separator" },
    { label: "Copy path", onSelect: () => fileActions.onCopyPath(path) },
    { label: "Reveal in Finder", onSelect: () => fileActions.onRevealInFolder(path) },
  ];
}
