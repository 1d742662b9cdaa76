import type { Api } from "../../shared/bridge-contract";
import { formatScene } from "../../shared/canvas/scene";
import { isSamePath, isWithin } from "../../shared/paths";
import type { TabPath } from "../../shared/workspace";
import { Store } from "../stores/store";
import { errorText } from "../ui/error-text";
import type { TabMove } from "../workspace/moved-tabs";
import { walkGroups } from "../workspace/tree";
import type { Workspace } from "../workspace/workspace";
import { CanvasFiles, type CanvasRequests } from "./canvas-files";
import { OpenCanvas } from "./open-canvas";

/** Drawing goes first: the other boards hear of it when the hand pauses. */
const GATHER_DELAY_MS = 100;
/** After that. Together they are the 600 ms that a drawing waits for the next stroke. */
const SAVE_DELAY_MS = 500;
/** How soon to try again while a canvas waits for something else than its file. */
const WAITING_MS = 50;

interface OpenCanvasesOptions {
  /** Runs a step while nothing else touches a file of the study. */
  runInTurn<Result>(step: () => Promise<Result>): Promise<Result>;
  getStudyPath(): string;
}

/**
 * Owns what is drawn on the open canvases, on its way from the boards to the files and back, as
 * `OpenNotes` does with the notes' texts.
 */
export class OpenCanvases {
  /** Each as long as a tab or a board shows it, or strokes of it are still to be written. */
  readonly opened = new Store<ReadonlyMap<TabPath, OpenCanvas>>(new Map());
  /** Those that can't be written. */
  readonly unwritable = new Store<readonly OpenCanvas[]>([]);
  #backEnd: Pick<Api["study"], "writeLastWords" | "forgetLastWords">;
  #workspace: Workspace;
  #files: CanvasFiles;
  #gatherTimers = new Map<OpenCanvas, Timer>();
  /** Each with the revision that it is to save. */
  #saveTimers = new Map<OpenCanvas, { timer: Timer; revision: number }>();

  constructor(
    backEnd: CanvasRequests & Pick<Api["study"], "writeLastWords" | "forgetLastWords">,
    workspace: Workspace,
    options: OpenCanvasesOptions,
  ) {
    this.#backEnd = backEnd;
    this.#workspace = workspace;
    this.#files = new CanvasFiles(backEnd, {
      ...options,
      onSaved: (canvas) => {
        this.#forgetLastWords(canvas);
        this.#letGo(canvas);
      },
    });
    let { contents } = workspace.getState();
    workspace.subscribe(() => {
      if (contents === workspace.getState().contents) return;
      ({ contents } = workspace.getState());
      for (const canvas of this.#all) this.#letGo(canvas);
    });
  }

  get #all(): OpenCanvas[] {
    return Array.from(this.opened.getState().values());
  }

  /** The open canvas at a path, once it is read. */
  find = (path: TabPath): OpenCanvas | null => {
    const canvas = this.opened.getState().get(path);
    return canvas?.disk ? canvas : null;
  };

  /** Reads a canvas for its tabs, unless it is there or on its way. Never fails. */
  open = async (path: TabPath): Promise<void> => {
    const known = this.opened.getState().get(path);
    if (known && typeof known.opening.getState() === "string") return;
    const canvas =
      known ?? new OpenCanvas(path, { onReport: this.#takeReport, onLeave: this.#leave });
    if (!known) {
      canvas.problem.subscribe(this.#listUnwritable);
      this.#change((opened) => opened.set(path, canvas));
    }
    canvas.opening.setState("reading");
    const failure = await this.#files.read(canvas).then(() => null, errorText);
    canvas.opening.setState(failure === null ? "open" : { failure });
  };

  /** Resolves when all that was drawn is written, or can't be. Never fails. */
  flushSave = async (): Promise<void> => {
    await this.#settle(this.#all);
  };

  /** The same for one canvas. */
  flushSaveIfPathMatches = async (path: TabPath): Promise<void> => {
    await this.#settle(this.#all.filter((canvas) => canvas.path === path));
  };

  /**
   * Waits for the last writes of the canvases whose tabs are to close, or of all. Resolves false when
   * one can't be written: it is shown with the reason, and nothing must close.
   */
  finish = async (paths?: readonly TabPath[]): Promise<boolean> => {
    const closing = this.#all.filter(({ path }) => !paths || paths.includes(path));
    const stuck = await this.#settle(closing);
    if (stuck) this.show(stuck);
    return stuck === null;
  };

  /** Whether anything is drawn that no file has yet. */
  get hasUnsaved(): boolean {
    return this.#all.some(({ isDirty, isClosed }) => isDirty && !isClosed);
  }

  /** Writes what is drawn in a folder's canvases, or on one: the trash takes it along. */
  saveWithin = (path: string): void => {
    for (const canvas of this.#all) {
      if (isWithin(path, canvas.path)) void this.#files.save(canvas);
    }
  };

  /** A canvas or folder is about to have another path. What is heard of the old one counts no more. */
  expectMove = (oldPath: string): void => {
    for (const canvas of this.#all) if (isWithin(oldPath, canvas.path)) canvas.isMoving = true;
  };

  /** Files have been renamed or deleted: open canvases follow, before their tabs do. */
  follow = (move: TabMove): void => {
    for (const canvas of this.#all) {
      const newPath = move(canvas.path);
      if (newPath === null) this.#forget(canvas);
      else if (newPath !== canvas.path) this.#move(canvas, newPath);
      canvas.isMoving = false;
    }
  };

  /** A file says something else now. */
  fileChanged = (path: string): void => {
    for (const canvas of this.#all) if (isSamePath(canvas.path, path)) this.#look(canvas);
  };

  /** Files have come or gone: perhaps those of open canvases. */
  treeChanged = (): void => {
    for (const canvas of this.#all) this.#look(canvas);
  };

  /** Tries once more to write a canvas, and makes its file anew if that has gone. */
  saveAgain = (canvas: OpenCanvas): void => {
    const isGone = canvas.problem.getState()?.kind === "gone";
    void (isGone ? this.#files.saveAnew(canvas) : this.#files.look(canvas));
  };

  /** Closes a canvas' tabs, and drops what could not be written. */
  closeWithoutSaving = (canvas: OpenCanvas): void => {
    const { path } = canvas;
    this.#forget(canvas);
    for (const { id: groupId, tabs, pinned } of walkGroups(this.#workspace.getState().root)) {
      if (!tabs.includes(path)) continue;
      if (pinned?.includes(path)) {
        this.#workspace.dispatch({ type: "TOGGLE_PIN_TAB", groupId, path });
      }
      this.#workspace.dispatch({ type: "CLOSE_TAB", groupId, path });
    }
  };

  /** Brings a canvas' tab to the front, or opens one. */
  show = ({ path }: OpenCanvas): void => {
    const { root } = this.#workspace.getState();
    const groupId = walkGroups(root).find(({ tabs }) => tabs.includes(path))?.id;
    this.#workspace.dispatch({ type: "OPEN_TAB", path, groupId });
  };

  /** Whether the window should ask before it closes, as strokes have no file to go to. */
  hasUnwritable = (): boolean =>
    this.#all.some(({ isDirty, problem }) => isDirty && problem.getState() !== null);

  /** Sends what isn't written yet, without waiting, as the window is about to go. */
  sayLastWords = (): void => {
    for (const canvas of this.#all) {
      if (!canvas.isDirty || !canvas.disk) continue;
      this.#forgetLastWords(canvas);
      const known = canvas.sent ? [canvas.disk.scene, canvas.sent] : [canvas.disk.scene];
      // The drawings suffice to join by: their pictures may be large, and never change.
      const texts = known.map((scene) => formatScene({ ...scene, files: {} }));
      this.#backEnd.writeLastWords(canvas.path, canvas.fileText, texts).then(
        (words) => {
          canvas.lastWords = words;
        },
        () => {}, // nobody is left to tell
      );
    }
  };

  /** Those of a time when the person has chosen to stay. */
  #forgetLastWords(canvas: OpenCanvas): void {
    if (canvas.lastWords) this.#backEnd.forgetLastWords(canvas.lastWords).catch(() => {});
    canvas.lastWords = null;
  }

  #look(canvas: OpenCanvas): void {
    const hasFailed = typeof canvas.opening.getState() === "object";
    if (hasFailed)
      void this.open(canvas.path); // its file may have been mended
    else void this.#files.look(canvas); // after a reading that is under way
  }

  #takeReport = (canvas: OpenCanvas): void => {
    if (canvas.isClosed) return;
    clearTimeout(this.#gatherTimers.get(canvas));
    const gather = () => {
      canvas.gather();
      this.#saveSoon(canvas);
    };
    this.#gatherTimers.set(canvas, setTimeout(gather, GATHER_DELAY_MS));
  };

  /** A board also reports while nothing changes: that doesn't put off the save. */
  #saveSoon(canvas: OpenCanvas): void {
    const { revision, isDirty } = canvas;
    const waiting = this.#saveTimers.get(canvas);
    if (!isDirty || waiting?.revision === revision) return;
    clearTimeout(waiting?.timer);
    const timer = setTimeout(() => void this.#files.save(canvas), SAVE_DELAY_MS);
    this.#saveTimers.set(canvas, { timer, revision });
  }

  /** Saves canvases until all is written. Resolves with one that can't be, or `null`. */
  async #settle(canvases: OpenCanvas[]): Promise<OpenCanvas | null> {
    const isUnsaved = (canvas: OpenCanvas) => canvas.isDirty && !canvas.isClosed;
    for (;;) {
      const unsaved = canvases.filter(isUnsaved);
      if (unsaved.length === 0) return null;
      const problems = unsaved.map((canvas) => canvas.problem.getState());
      // A look also finds out whether a problem from before has gone.
      const save = (canvas: OpenCanvas, i: number) =>
        problems[i] ? this.#files.look(canvas) : this.#files.save(canvas);
      await Promise.all(unsaved.map(save));
      const hasFailed = (canvas: OpenCanvas, i: number) =>
        isUnsaved(canvas) &&
        canvas.problem.getState() !== null &&
        canvas.problem.getState() !== problems[i];
      const stuck = unsaved.find(hasFailed);
      if (stuck) return stuck;
      if (!canvases.some(isUnsaved)) return null;
      // More was drawn, or its file may come back in a moment.
      await new Promise((resolve) => setTimeout(resolve, WAITING_MS));
    }
  }

  #move(canvas: OpenCanvas, newPath: TabPath): void {
    const replaced = this.find(newPath); // one whose file had gone
    if (replaced) {
      if (replaced.isDirty) canvas.add(replaced.scene);
      this.#forget(replaced);
    }
    const { path } = canvas;
    canvas.path = newPath;
    this.#change((opened) => {
      opened.delete(path);
      opened.set(newPath, canvas);
    });
    this.#look(canvas); // what changed just before was announced under the old path
  }

  /** Ends a canvas: what is still drawn on it goes nowhere. */
  #forget(canvas: OpenCanvas): void {
    canvas.isClosed = true;
    clearTimeout(this.#gatherTimers.get(canvas));
    clearTimeout(this.#saveTimers.get(canvas)?.timer);
    this.#gatherTimers.delete(canvas);
    this.#saveTimers.delete(canvas);
    this.#change((opened) => {
      if (opened.get(canvas.path) === canvas) opened.delete(canvas.path);
    });
    this.#listUnwritable();
  }

  #leave = (canvas: OpenCanvas): void => {
    if (!canvas.isClosed) this.#saveSoon(canvas);
    this.#letGo(canvas);
  };

  /** Forgets a canvas that nothing shows and that has nothing left to write. */
  #letGo = (canvas: OpenCanvas): void => {
    if (canvas.isClosed || canvas.isDirty || canvas.isInUse) return;
    if (!this.#workspace.getState().contents.has(canvas.path)) this.#forget(canvas);
  };

  #change(change: (opened: Map<TabPath, OpenCanvas>) => void): void {
    const opened = new Map(this.opened.getState());
    change(opened);
    this.opened.setState(opened);
  }

  #listUnwritable = (): void => {
    this.unwritable.setState(this.#all.filter((canvas) => canvas.problem.getState()));
  };
}

type Timer = ReturnType<typeof setTimeout>;
