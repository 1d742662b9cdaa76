import type { CSSProperties } from "react";
import type { TabGroup, TabPath } from "../../../shared/workspace";
import { RecorderBars } from "../../media/recording/RecorderBars";
import type { Arrangement } from "../reducer";
import { isMapsPath } from "../tab-paths";
import { findHoistedSplitGroups } from "./HoistedTabBars";
import type { PaneActions } from "./pane-actions";
import { type Area, placePanes } from "./placement";
import { type DividerActions, SplitDivider } from "./SplitDivider";
import { TabGroupPane } from "./TabGroupPane";
import styles from "./WorkspacePanes.module.css";

interface WorkspacePanesProps extends Pick<Arrangement, "root" | "activeGroupId">, DividerActions {
  /** Whether the window hides its frame for a canvas. */
  canvasFocusMode: boolean;
  actions: PaneActions;
}

/**
 * Every pane of the workspace, as large as its container.
 *
 * The panes are one flat list, wherever they stand in the tree. So a view lives as long as its group:
 * a split above it neither builds it anew nor moves it in the page, which would lose its scroll
 * position. No action changes the order of the groups that stay.
 */
export function WorkspacePanes({
  root,
  activeGroupId,
  canvasFocusMode,
  actions,
  onMoveDivider,
  onResizeSplit,
}: WorkspacePanesProps) {
  const { groups, splits } = placePanes(root);
  const isSplit = root.kind === "split";
  const hasOwnTabBars = isSplit && !findHoistedSplitGroups(root) && !canvasFocusMode;
  /** The pane that shows the note of a recording, else the one in the upper right corner. */
  function findRecorderPane(path: TabPath | undefined): TabGroup | undefined {
    const showing = groups.filter(({ group }) => group.activeTab === path);
    const focused = showing.find(({ group }) => group.id === activeGroupId);
    const corner = groups.findLast(({ area }) => area.top === 0);
    return (focused ?? showing[0] ?? corner)?.group;
  }
  return (
    <div className={styles.panes}>
      {groups.map(({ group, area }) => (
        <div key={group.id} className={styles.place} style={styleOf(area)}>
          <TabGroupPane
            group={group}
            isFocused={group.id === activeGroupId}
            isSplit={isSplit}
            hasTabBar={hasOwnTabBars && !isMapsPath(group.activeTab)}
            actions={actions}
          />
          <RecorderBars
            recorders={actions.recorders}
            tab={group.activeTab}
            isHere={({ note }) => findRecorderPane(note?.path) === group}
            isBelowTabBar={hasOwnTabBars}
          />
        </div>
      ))}
      {splits.map(({ split, area }) => (
        <SplitDivider
          key={split.id}
          split={split}
          area={area}
          onMoveDivider={onMoveDivider}
          onResizeSplit={onResizeSplit}
        />
      ))}
    </div>
  );
}

/** Between two panes are 2 px, in which the divider stands. It overlaps each of them by 1 px. */
function styleOf({ left, top, width, height }: Area): CSSProperties {
  const insets = [top, 1 - left - width, 1 - top - height, left];
  return {
    inset: insets.map((inset) => (inset > 1e-6 ? `calc(${inset * 100}% + 1px)` : "0")).join(" "),
  };
}
