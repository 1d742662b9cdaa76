import type { ComponentType, ReactNode } from "react";
import type { CommandId } from "../../shared/commands";
import { LEFT_SIDEBAR_PANELS, type LeftSidebarPanel } from "../../shared/workspace";
import { BibleIcon, CanvasesIcon, type IconProps, SearchIcon, TopicsIcon } from "../ui/icons";
import { AllCanvasesList } from "./AllCanvasesList";
import { BibleNavigator } from "./BibleNavigator";
import { TopicsPanel } from "./notes-panel/TopicsPanel";
import type { SidebarPanelContext } from "./panel-context";
import { SearchPanel } from "./SearchPanel";

export interface SidebarPanel {
  id: LeftSidebarPanel;
  label: string;
  icon: ComponentType<IconProps>;
  /** Of the command that shows the panel. */
  commandId: CommandId;
  render: (context: SidebarPanelContext) => ReactNode;
}

/** The panels of the left column; the first also stands in for those that aren't here. */
export const SIDEBAR_PANELS: readonly [SidebarPanel, ...SidebarPanel[]] = [
  {
    id: "topics",
    label: "Notes",
    icon: TopicsIcon,
    commandId: "view:show-topics",
    render: (context) => (
      <TopicsPanel
        studyRoot={context.studyRoot.path}
        studyRootDir={context.studyRoot}
        topics={context.topics}
        membership={context.topicMembership}
        unfiled={context.unfiledNotes}
        activePath={context.activeFilePath}
        indexing={context.linkIndex === null}
        collapseGeneration={context.collapseGeneration}
        expandGeneration={context.expandGeneration}
        fileOrder={context.fileOrder}
        onReorderChildren={context.onReorderChildren}
        onOpenFile={context.onOpenFile}
        onOpenTopicOverview={context.onOpenTopicOverview}
        onOpenTopicAsDeck={context.onOpenTopicAsDeck}
        onOpenLibraryModal={context.onOpenLibrary}
        librarySearchIndex={context.librarySearchIndex}
        onLibrarySearchGraphUpdate={context.onLibrarySearchGraphUpdate}
        onLibrarySearchGraphClear={context.onLibrarySearchGraphClear}
        fileActions={context.fileActions}
      />
    ),
  },
  {
    id: "bible",
    label: "Bible Verses",
    icon: BibleIcon,
    commandId: "view:show-bible",
    render: ({ studyRoot, onOpenFile, onOpenChapter, onOpenHeatmap, onOpenBible }) => (
      <BibleNavigator
        studyPath={studyRoot.path}
        onOpenFile={onOpenFile}
        onOpenChapter={onOpenChapter}
        onOpenHeatmap={onOpenHeatmap}
        onOpenBible={onOpenBible}
      />
    ),
  },
  {
    id: "canvases",
    label: "Canvases",
    icon: CanvasesIcon,
    commandId: "view:show-canvases",
    render: ({ allCanvases, activeFilePath, onOpenFile, onCreateCanvas, fileActions }) => (
      <AllCanvasesList
        canvases={allCanvases}
        activePath={activeFilePath}
        onOpenFile={onOpenFile}
        onCreateCanvas={onCreateCanvas}
        fileActions={fileActions}
      />
    ),
  },
  {
    id: "search",
    label: "Search",
    icon: SearchIcon,
    commandId: "view:show-search",
    render: ({ searchIndex, isShown, onOpenFile }) => (
      <SearchPanel index={searchIndex} isShown={isShown} onOpenResult={onOpenFile} />
    ),
  },
];

for (const { id } of SIDEBAR_PANELS) {
  if (!LEFT_SIDEBAR_PANELS.includes(id)) throw new Error(`[panelRegistry] Unknown panel id: ${id}`);
}

export function findPanel(id: LeftSidebarPanel): SidebarPanel {
  return SIDEBAR_PANELS.find((panel) => panel.id === id) ?? SIDEBAR_PANELS[0];
}
