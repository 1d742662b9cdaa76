import type { Store } from "../../stores/store";
import { parseTopicPath } from "../../workspace/tab-paths";
import type { Workspace } from "../../workspace/workspace";
import { followLast } from "./last-editor-group";

/** The topic whose page was focused last; `null` until there is one. It stays when another tab is. */
export function followActiveTopic(workspace: Workspace): Store<string | null> {
  return followLast(workspace, () => parseTopicPath(workspace.focusedPath()));
}
