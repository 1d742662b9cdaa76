import { useState } from "react";
import { flushSync } from "react-dom";
import type { PaneSplit } from "../../../shared/workspace";
import type { Arrangement } from "../reducer";
import { TabBand } from "../tabs/TabBand";
import { resizeSplit } from "../tree";
import { findHoistedSplitGroups, HoistedTabBars } from "./HoistedTabBars";
import type { PaneActions } from "./pane-actions";
import { WorkspacePanes } from "./WorkspacePanes";

interface WorkspaceViewProps extends Pick<Arrangement, "root" | "activeGroupId"> {
  /** While a column is closed, the header's buttons float over the strips. */
  leftSidebarOpen: boolean;
  rightSidebarOpen: boolean;
  /** Whether the window hides its header, and with it the strips on a level with it. */
  headerHidden: boolean;
  /** Whether it hides its whole frame for a canvas. */
  canvasFocusMode: boolean;
  actions: PaneActions;
}

/**
 * The panes, and above them the strips of two that stand side by side.
 *
 * A moving divider draws these alone anew, sixty times a second. The rest of the window, and the
 * layout's file, hear of it when it is let go.
 */
export function WorkspaceView({
  root: restingRoot,
  activeGroupId,
  leftSidebarOpen,
  rightSidebarOpen,
  headerHidden,
  canvasFocusMode,
  actions,
}: WorkspaceViewProps) {
  const [moving, setMoving] = useState<Pick<PaneSplit, "id" | "sizes"> | null>(null);
  const root = moving ? resizeSplit(restingRoot, moving.id, moving.sizes) : restingRoot;
  const hoistedSplitGroups = findHoistedSplitGroups(root);
  return (
    <>
      {!headerHidden &&
        (hoistedSplitGroups ? (
          <HoistedTabBars
            hoistedSplitGroups={hoistedSplitGroups}
            activeGroupId={activeGroupId}
            leftSidebarOpen={leftSidebarOpen}
            rightSidebarOpen={rightSidebarOpen}
            actions={actions}
          />
        ) : (
          <TabBand />
        ))}
      <WorkspacePanes
        root={root}
        activeGroupId={activeGroupId}
        canvasFocusMode={canvasFocusMode}
        actions={actions}
        onMoveDivider={(id, sizes) => flushSync(() => setMoving({ id, sizes }))} // else a frame late
        onResizeSplit={(id, sizes) => {
          actions.onResizeSplit(id, sizes);
          setMoving(null);
        }}
      />
    </>
  );
}
