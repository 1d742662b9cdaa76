import { memo } from "react";
import type { TabGroup } from "../../../shared/workspace";
import { usePartOf } from "../../stores/store";
import { GroupTabBar } from "../tabs/GroupTabBar";
import { ClosePaneButton } from "./ClosePaneButton";
import type { PaneActions } from "./pane-actions";
import styles from "./TabGroupPane.module.css";
import { ShownTabContext } from "./useWantedFocus";

interface TabGroupPaneProps {
  group: TabGroup;
  isFocused: boolean;
  isSplit: boolean;
  /** Whether its strip stands here, not in the header or above the panes. */
  hasTabBar: boolean;
  actions: PaneActions;
}

/** One pane: the view of its group's active tab. Moving a divider does not draw it anew. */
export const TabGroupPane = memo(function TabGroupPane({
  group,
  isFocused,
  isSplit,
  hasTabBar,
  actions,
}: TabGroupPaneProps) {
  const content = usePartOf(actions.workspace, ({ contents }) =>
    contents.get(group.activeTab ?? ""),
  );
  const focusGroup = () => {
    if (!isFocused) actions.onFocusGroup(group.id);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what is in it takes the keyboard's focus
    <div
      className={styles.pane}
      data-group={group.id}
      data-focused={(isSplit && isFocused) || undefined}
      // Not when it gets the keyboard's focus, which a dialog that closes gives back to any pane. Nor
      // with a shortcut: right after a split it comes from the old pane, but means the new one.
      onKeyDown={(event) => {
        if (!event.ctrlKey && !event.metaKey) focusGroup();
      }}
    >
      {hasTabBar && (
        <div className={styles.tabBar}>
          <GroupTabBar group={group} actions={actions} />
          <ClosePaneButton groupId={group.id} actions={actions} />
        </div>
      )}
      {/* The strip sees to itself: one may write on in another pane after a press on its buttons. */}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: what is in it takes the keyboard's focus */}
      <div className={styles.view} onMouseDown={focusGroup}>
        <ShownTabContext
          value={{ path: group.activeTab, isFocused, wantedFocus: actions.wantedFocus }}
        >
          {actions.drawView({
            path: group.activeTab,
            groupId: group.id,
            content,
            isFocused,
            isSplit,
            pendingRestore: group.pendingRestore,
          })}
        </ShownTabContext>
      </div>
    </div>
  );
});
