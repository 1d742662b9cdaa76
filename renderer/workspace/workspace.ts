import type { TabPath } from "../../shared/workspace";
import { Store } from "../stores/store";
import {
  makeInitialWorkspace,
  type WorkspaceAction,
  type WorkspaceState,
  workspaceReducer,
} from "./reducer";
import { findGroup } from "./tree";

/** The one arrangement of tabs and panes that a window has. Only its actions change it. */
export class Workspace extends Store<WorkspaceState> {
  constructor() {
    super(makeInitialWorkspace());
  }

  dispatch = (action: WorkspaceAction): void => {
    this.setState(workspaceReducer(this.getState(), action));
  };

  /** What the focused pane shows; `null` when it is empty. */
  focusedPath = (): TabPath | null => {
    const { root, activeGroupId } = this.getState();
    return findGroup(root, activeGroupId)?.activeTab ?? null;
  };
}
