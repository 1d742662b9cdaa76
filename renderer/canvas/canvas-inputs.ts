import type { VerseRef } from "../../shared/bible/records";
import type { TabPath } from "../../shared/workspace";
import type { SaveProblemActions } from "../note-pane/SaveProblemBar";
import type { Store } from "../stores/store";
import type { CanvasHandle } from "./board-handle";
import type { OpenCanvas } from "./open-canvas";
import type { OpenCanvases } from "./open-canvases";

/** What the window gives to its canvases, the same for as long as it lives. */
export interface CanvasInputs {
  canvases: OpenCanvases;
  saveProblemActions: SaveProblemActions<OpenCanvas>;
  /** Whether a focused canvas has the window for itself. */
  focusMode: Store<boolean>;
  onExitFocus: () => void;
  /** In the canvas' own group, where Back returns to it, or in a tab of its own. */
  onOpenNote: (groupId: string, path: TabPath, options: { newTab: boolean }) => void;
  onOpenVerse: (ref: VerseRef) => void;
  /** Lets the person pick a picture for the group's canvas. */
  onRequestInsertImage: (groupId: string) => void;
  /** Tells the window of a canvas; returns the way to take it back. */
  registerCanvas: (groupId: string, handle: CanvasHandle) => () => void;
}
