import { Store } from "../stores/store";
import { isSpecialPath } from "../workspace/tab-paths";
import { findGroup } from "../workspace/tree";
import type { Workspace } from "../workspace/workspace";

/** The group that was focused last while it showed a note; `null` until there is one. */
export function followLastEditorGroup(workspace: Workspace): Store<string | null> {
  const groupId = new Store<string | null>(null);
  const follow = () => {
    const { root, activeGroupId } = workspace.getState();
    const shown = findGroup(root, activeGroupId)?.activeTab;
    if (shown && !isSpecialPath(shown)) groupId.setState(activeGroupId);
  };
  follow();
  workspace.subscribe(follow);
  return groupId;
}
