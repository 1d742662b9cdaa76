import { memo } from "react";
import type { TabGroup } from "../../../shared/workspace";
import type { PaneInputs } from "../panes/pane-inputs";
import { TabBar, type TabSize } from "./TabBar";

interface GroupTabBarProps {
  group: TabGroup;
  size?: TabSize;
  inputs: PaneInputs;
}

/**
 * A group's strip, wired alike wherever it stands: in the window's header (for a single pane), above
 * two panes, or inside a pane.
 */
export const GroupTabBar = memo(function GroupTabBar({ group, size, inputs }: GroupTabBarProps) {
  const { id } = group;
  return (
    <TabBar
      groupId={id}
      tabs={group.tabs}
      pinned={group.pinned}
      activeTab={group.activeTab}
      size={size}
      canGoBack={Boolean(group.history?.back.length)}
      canGoForward={Boolean(group.history?.forward.length)}
      onActivate={(path, isPressed) => inputs.onActivateTab(id, path, isPressed)}
      onClose={(path) => inputs.onCloseTab(id, path)}
      onTogglePin={inputs.onTogglePinTab}
      onBack={() => inputs.onNavigateBack(id)}
      onForward={() => inputs.onNavigateForward(id)}
    />
  );
});
