import { memo } from "react";
import type { TabGroup } from "../../../shared/workspace";
import type { PaneActions } from "../panes/pane-actions";
import { TabBar, type TabSize } from "./TabBar";

interface GroupTabBarProps {
  group: TabGroup;
  size?: TabSize;
  actions: PaneActions;
}

/**
 * A group's strip, wired alike wherever it stands: in the window's header (for a single pane), above
 * two panes, or inside a pane.
 */
export const GroupTabBar = memo(function GroupTabBar({ group, size, actions }: GroupTabBarProps) {
  const { id, activeTab } = group;
  /** As on the rest of its pane. */
  function turnToPane() {
    if (actions.workspace.getState().activeGroupId === id) return;
    actions.onFocusGroup(id);
    if (activeTab !== null) actions.wantedFocus.ask(activeTab);
  }
  return (
    <TabBar
      groupId={id}
      tabs={group.tabs}
      pinned={group.pinned}
      activeTab={activeTab}
      size={size}
      canGoBack={Boolean(group.history?.back.length)}
      canGoForward={Boolean(group.history?.forward.length)}
      onActivate={(path, isPressed) => actions.onActivateTab(id, path, isPressed)}
      onClose={(path) => actions.onCloseTab(id, path)}
      onTogglePin={actions.onTogglePinTab}
      onBack={() => actions.onNavigateBack(id)}
      onForward={() => actions.onNavigateForward(id)}
      onPress={turnToPane}
    />
  );
});
