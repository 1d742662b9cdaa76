import { Store } from "../stores/store";
import {
  makeInitialWorkspace,
  type WorkspaceAction,
  type WorkspaceState,
  workspaceReducer,
} from "./reducer";

/** The one arrangement of tabs and panes that a window has. Only its actions change it. */
export class Workspace extends Store<WorkspaceState> {
  constructor() {
    super(makeInitialWorkspace());
  }

  dispatch = (action: WorkspaceAction): void => {
    this.setState(workspaceReducer(this.getState(), action));
  };
}
