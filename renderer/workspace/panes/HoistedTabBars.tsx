import type { PaneNode, TabGroup } from "../../../shared/workspace";
import { GroupTabBar } from "../tabs/GroupTabBar";
import { TabBand } from "../tabs/TabBand";
import { ClosePaneButton } from "./ClosePaneButton";
import styles from "./HoistedTabBars.module.css";
import type { PaneActions } from "./pane-actions";

/** The two panes whose strips stand above them, on a level with the header, and their shares. */
export type HoistedSplitGroups = { group: TabGroup; size: number }[];

/** `null` unless the workspace is just two panes side by side. */
export function findHoistedSplitGroups(root: PaneNode): HoistedSplitGroups | null {
  if (root.kind === "tabs" || root.direction !== "horizontal") return null;
  const groups = root.children.flatMap((group, i) =>
    group.kind === "tabs" ? [{ group, size: root.sizes[i] ?? 0 }] : [],
  );
  return groups.length === 2 ? groups : null;
}

interface HoistedTabBarsProps {
  hoistedSplitGroups: HoistedSplitGroups;
  activeGroupId: string;
  /** While a column is closed, the header's buttons float over the strip, which keeps clear of them. */
  leftSidebarOpen: boolean;
  rightSidebarOpen: boolean;
  actions: PaneActions;
}

/** The strips of two panes side by side, each above its own. */
export function HoistedTabBars({
  hoistedSplitGroups,
  activeGroupId,
  leftSidebarOpen,
  rightSidebarOpen,
  actions,
}: HoistedTabBarsProps) {
  return (
    <TabBand>
      {hoistedSplitGroups.map(({ group, size }) => (
        <div
          key={group.id}
          className={styles.segment}
          style={{ width: `${size * 100}%` }}
          data-focused={group.id === activeGroupId || undefined}
          data-below-left-buttons={!leftSidebarOpen || undefined}
          data-below-right-buttons={!rightSidebarOpen || undefined}
        >
          <GroupTabBar group={group} size="large" actions={actions} />
          <ClosePaneButton groupId={group.id} actions={actions} />
        </div>
      ))}
    </TabBand>
  );
}
