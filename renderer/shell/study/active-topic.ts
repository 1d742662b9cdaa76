import { Store } from "../../stores/store";
import { parseTopicPath } from "../../workspace/tab-paths";
import type { Workspace } from "../../workspace/workspace";

/** The topic whose page was focused last; `null` until there is one. It stays when another tab is. */
export function followActiveTopic(workspace: Workspace): Store<string | null> {
  const topic = new Store<string | null>(null);
  workspace.subscribe(() => {
    const focused = parseTopicPath(workspace.focusedPath());
    if (focused !== null) topic.setState(focused);
  });
  return topic;
}
