import type { TabPath } from "../../shared/workspace";
import { Store } from "../stores/store";
import {
  type Arrangement,
  change,
  makeInitialWorkspace,
  type WorkspaceAction,
  type WorkspaceState,
  workspaceReducer,
} from "./reducer";
import { isSpecialPath } from "./tab-paths";
import { findGroup } from "./tree";

/** The one arrangement of tabs and panes that a window has. Only its actions change it. */
export class Workspace extends Store<WorkspaceState> {
  /** What draws the window's frame follows this: it rests while someone types. */
  readonly arrangement: Store<Arrangement>;

  constructor() {
    super(makeInitialWorkspace());
    this.arrangement = new Store(withoutContents(this.getState()));
  }

  dispatch = (action: WorkspaceAction): void => {
    this.setState(workspaceReducer(this.getState(), action));
    const { arrangement } = this;
    arrangement.setState(change(arrangement.getState(), withoutContents(this.getState())));
  };

  /** Closes a tab or a pane. Who writes in a pane that is still there stays in it. */
  close = (action: Extract<WorkspaceAction, { type: "CLOSE_TAB" | "CLOSE_GROUP" }>): void => {
    const { activeGroupId } = this.getState();
    this.dispatch(action);
    this.dispatch({ type: "FOCUS_GROUP", groupId: activeGroupId });
  };

  /** What the focused pane shows; `null` when it is empty. */
  focusedPath = (): TabPath | null => {
    const { root, activeGroupId } = this.getState();
    return findGroup(root, activeGroupId)?.activeTab ?? null;
  };

  /** The note that it shows; `null` when it shows something else. */
  focusedNote = (): TabPath | null => {
    const path = this.focusedPath();
    return isSpecialPath(path) ? null : path;
  };
}

function withoutContents({ contents: _, ...arrangement }: WorkspaceState): Arrangement {
  return arrangement;
}
