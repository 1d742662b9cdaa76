import type { Api } from "../../../shared/bridge-contract";
import { EMPTY_SCENE, formatScene } from "../../../shared/canvas/scene";
import { basename, dirname, isSamePath, joinPath } from "../../../shared/paths";
import type { AppSettings } from "../../../shared/settings";
import type { CanvasHandle } from "../../canvas/board-handle";
import type { Dialogs } from "../../dialogs/dialogs";
import { Store } from "../../stores/store";
import { errorText } from "../../ui/error-text";
import { pushToast, tryWithToast } from "../../ui/toasts";
import type { WantedFocus } from "../../workspace/panes/wanted-focus";
import { isCanvasPath } from "../../workspace/tab-paths";
import type { Workspace } from "../../workspace/workspace";
import type { Study } from "../study/study";
import type { Opening } from "./opening";

interface CanvasesDeps {
  backEnd: Pick<
    Api["study"],
    | "listCanvases"
    | "readFile"
    | "createNoteAtPath"
    | "pickAttachmentFiles"
    | "copyAttachmentFromPath"
  >;
  study: Pick<Study, "getState" | "refreshTree">;
  workspace: Pick<Workspace, "getState" | "focusedPath">;
  opening: Pick<Opening, "handleOpenFile" | "handleCloseTab">;
  wantedFocus: Pick<WantedFocus, "ask">;
  dialogs: Pick<Dialogs, "note" | "attachment">;
  loadSettings(): Promise<Pick<AppSettings, "newAttachmentLocation">>;
}

const UNTITLED_RE = /^Untitled(?: \d+)?\.excalidraw$/;

/** What makes canvases, gives them the window, and puts notes and pictures onto them. */
export function createCanvases(deps: CanvasesDeps) {
  const { backEnd, study, workspace, opening, wantedFocus, dialogs } = deps;
  /** Whether a focused canvas has the window for itself. */
  const focusMode = new Store(false);
  /** By the group that shows it. */
  const handles = new Map<string, CanvasHandle>();
  const focusedGroup = () => workspace.getState().activeGroupId;

  async function handleCreateCanvas(): Promise<void> {
    const root = study.getState().root?.path;
    if (root === undefined) return;
    await tryWithToast(async () => {
      const wanted = joinPath(root, "Untitled.excalidraw");
      const path = await backEnd.createNoteAtPath(wanted, formatScene(EMPTY_SCENE));
      await study.refreshTree();
      if (study.getState().root?.path !== root) return;
      await openCanvas(path);
    });
  }

  async function openCanvas(path: string): Promise<void> {
    wantedFocus.ask(path);
    await opening.handleOpenFile(path);
  }

  /** One that was made here before, and nobody has drawn on. */
  async function findUntouchedCanvas(): Promise<string | null> {
    const root = study.getState().root?.path;
    if (root === undefined) return null;
    for (const { name, path } of await backEnd.listCanvases(root)) {
      if (!UNTITLED_RE.test(name) || !isSamePath(dirname(path), root)) continue;
      const text = await backEnd.readFile(path);
      if (study.getState().root?.path !== root) return null;
      if (text === formatScene(EMPTY_SCENE)) return path;
    }
    return null;
  }

  /** Resolves when the picture is there. One that can't be shown is named in a toast. */
  async function insertImage(groupId: string, relPath: string): Promise<void> {
    const root = study.getState().root?.path;
    const canvas = handles.get(groupId);
    if (root === undefined || !canvas) return; // it has closed meanwhile
    if ((await canvas.insertImage(relPath, root)) !== null) return;
    const message = `Could not embed image: “${basename(relPath)}” can’t be read as a picture.`;
    pushToast({ kind: "error", message });
  }

  async function browseAndInsertImage(groupId: string): Promise<void> {
    const root = study.getState().root?.path;
    if (root === undefined || !handles.has(groupId)) return;
    const picked = await backEnd.pickAttachmentFiles("image").catch((error) => {
      pushToast({ kind: "error", message: `Could not open file picker: ${errorText(error)}` });
      return [];
    });
    if (picked.length === 0) return;
    const { newAttachmentLocation } = await deps.loadSettings();
    const folder = (newAttachmentLocation.path || "attachments").replace(/^\/+|\/+$/g, "");
    for (const { absolutePath, name } of picked) {
      const safeName = name.replace(/[\\/:*?"<>|]/g, "_").trim() || "pasted";
      const wanted = folder === "" ? safeName : `${folder}/${safeName}`;
      try {
        const copied = await backEnd.copyAttachmentFromPath({
          studyPath: root,
          relPath: wanted,
          sourceAbsolutePath: absolutePath,
        });
        await insertImage(groupId, copied.relPath);
      } catch (error) {
        pushToast({ kind: "error", message: `Attach failed: ${errorText(error)}` });
      }
    }
  }

  return {
    focusMode,
    /** Makes an empty canvas at the study's root and opens it in the focused group. */
    handleCreateCanvas,

    /** Gives the focused canvas, or an empty one, the whole window. */
    async handleOpenCanvasFocus(): Promise<void> {
      const path = workspace.focusedPath();
      if (path !== null && isCanvasPath(path)) {
        // What was pressed goes with the window's frame, and the keyboard's focus with it.
        wantedFocus.ask(path);
      } else {
        const untouched = await findUntouchedCanvas().catch(() => null);
        if (untouched !== null) await openCanvas(untouched);
        else await handleCreateCanvas();
      }
      focusMode.setState(true);
    },

    /** Gives the window back, and closes the canvas. */
    async handleExitCanvasFocus(): Promise<void> {
      const [groupId, path] = [focusedGroup(), workspace.focusedPath()];
      focusMode.setState(false);
      if (path !== null && isCanvasPath(path)) await opening.handleCloseTab(groupId, path);
    },

    /** Called by each canvas that comes; returns the way to take it back. */
    registerCanvas(groupId: string, handle: CanvasHandle): () => void {
      handles.set(groupId, handle);
      return () => {
        if (handles.get(groupId) === handle) handles.delete(groupId);
      };
    },

    hasFocusedCanvas: (): boolean => handles.has(focusedGroup()),

    async handleInsertNoteCardOnCanvas(): Promise<void> {
      const groupId = focusedGroup();
      if (!handles.has(groupId)) return;
      const note = await dialogs.note.ask({ except: null });
      if (note) handles.get(groupId)?.addNoteCard(note.path);
    },

    /** Lets the person pick a picture for a canvas, from the study or the disk. */
    async openCanvasImagePicker(groupId = focusedGroup()): Promise<void> {
      const canvas = handles.get(groupId);
      if (!canvas) return;
      const answer = await dialogs.attachment.ask("image");
      if (answer === null || handles.get(groupId) !== canvas) return; // it has closed meanwhile
      if (answer === "browse") await browseAndInsertImage(groupId);
      else await insertImage(groupId, answer.relPath);
    },
  };
}
