import { isSamePath, isWithin } from "../../shared/paths";
import type { TabPath } from "../../shared/workspace";
import { FileOwner, type LastWordsRequests } from "../open-files/file-owner";
import { errorText } from "../ui/error-text";
import type { TabMove } from "../workspace/moved-tabs";
import type { Workspace } from "../workspace/workspace";
import { CanvasFiles, type CanvasRequests } from "./canvas-files";
import { OpenCanvas } from "./open-canvas";

/** Drawing goes first: the other boards hear of it when the hand pauses. */
const GATHER_DELAY_MS = 100;
/** After that. Together they are the 600 ms that a drawing waits for the next stroke. */
const SAVE_DELAY_MS = 500;

interface OpenCanvasesOptions {
  /** Runs a step while nothing else touches a file of the study. */
  runInTurn<Result>(step: () => Promise<Result>): Promise<Result>;
  getStudyPath(): string;
}

/** Owns what is drawn on the open canvases, on its way from the boards to the files and back. */
export class OpenCanvases extends FileOwner<OpenCanvas> {
  protected readonly files: CanvasFiles;
  #gatherTimers = new Map<OpenCanvas, Timer>();
  /** Each with the revision that it is to save. */
  #saveTimers = new Map<OpenCanvas, { timer: Timer; revision: number }>();

  constructor(
    backEnd: CanvasRequests & LastWordsRequests,
    workspace: Workspace,
    options: OpenCanvasesOptions,
  ) {
    super(backEnd, workspace);
    this.files = new CanvasFiles(backEnd, {
      ...options,
      onSaved: (canvas) => this.takeSaved(canvas),
    });
  }

  /** Reads a canvas for its tabs, unless it is there or on its way. Never fails. */
  open = async (path: TabPath): Promise<void> => {
    const known = this.opened.getState().get(path);
    if (known && typeof known.opening.getState() === "string") return;
    const canvas =
      known ?? new OpenCanvas(path, { onReport: this.#takeReport, onLeave: this.#leave });
    if (!known) this.add(canvas);
    canvas.opening.setState("reading");
    const failure = await this.files.read(canvas).then(() => null, errorText);
    canvas.opening.setState(failure === null ? "open" : { failure });
  };

  /** The same as `flushSave` for one canvas. */
  flushSaveIfPathMatches = async (path: TabPath): Promise<void> => {
    await this.settle(this.all.filter((canvas) => canvas.path === path));
  };

  /** Whether anything is drawn that no file has yet. */
  get hasUnsaved(): boolean {
    return this.all.some(({ isDirty, isClosed }) => isDirty && !isClosed);
  }

  /** Writes what is drawn in a folder's canvases, or on one: the trash takes it along. */
  saveWithin = (path: string): void => {
    for (const canvas of this.all) {
      if (isWithin(path, canvas.path)) void this.files.save(canvas);
    }
  };

  /** A canvas or folder is about to have another path. What is heard of the old one counts no more. */
  expectMove = (oldPath: string): void => {
    for (const canvas of this.all) if (isWithin(oldPath, canvas.path)) canvas.isMoving = true;
  };

  /** Files have been renamed or deleted: open canvases follow, before their tabs do. */
  follow = (move: TabMove): void => {
    for (const canvas of this.all) {
      const newPath = move(canvas.path);
      if (newPath === null) this.end(canvas);
      else if (newPath !== canvas.path) this.#move(canvas, newPath);
      canvas.isMoving = false;
    }
  };

  /** A file says something else now. */
  fileChanged = (path: string): void => {
    for (const canvas of this.all) if (isSamePath(canvas.path, path)) this.#look(canvas);
  };

  /** Files have come or gone: perhaps those of open canvases. */
  treeChanged = (): void => {
    for (const canvas of this.all) this.#look(canvas);
  };

  #look(canvas: OpenCanvas): void {
    const hasFailed = typeof canvas.opening.getState() === "object";
    if (hasFailed)
      void this.open(canvas.path); // its file may have been mended
    else void this.files.look(canvas); // after a reading that is under way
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
    const timer = setTimeout(() => void this.files.save(canvas), SAVE_DELAY_MS);
    this.#saveTimers.set(canvas, { timer, revision });
  }

  protected save(canvas: OpenCanvas): Promise<void> {
    // A look also finds out whether a problem from before has gone.
    return canvas.problem.getState() ? this.files.look(canvas) : this.files.save(canvas);
  }

  #move(canvas: OpenCanvas, newPath: TabPath): void {
    const replaced = this.find(newPath); // one whose file had gone
    if (replaced) {
      if (replaced.isDirty) canvas.add(replaced.scene);
      this.end(replaced);
    }
    this.move(canvas, newPath);
    this.#look(canvas); // what changed just before was announced under the old path
  }

  protected override end(canvas: OpenCanvas): void {
    clearTimeout(this.#gatherTimers.get(canvas));
    clearTimeout(this.#saveTimers.get(canvas)?.timer);
    this.#gatherTimers.delete(canvas);
    this.#saveTimers.delete(canvas);
    super.end(canvas);
  }

  #leave = (canvas: OpenCanvas): void => {
    if (!canvas.isClosed) this.#saveSoon(canvas);
    this.letGo(canvas);
  };
}

type Timer = ReturnType<typeof setTimeout>;
