import type { Api } from "../../shared/bridge-contract";
import { findBase, joinScenes } from "../../shared/canvas/join-canvases";
import type { FoundCanvas } from "../../shared/canvas/saves";
import {
  type CanvasScene,
  keepStored,
  listPieces,
  readScene,
  splitScene,
} from "../../shared/canvas/scene";
import { errorText } from "../ui/error-text";
import { followMovedCards } from "./moved-cards";
import type { KnownFile, OpenCanvas } from "./open-canvas";
import { encodeScene } from "./picture-bytes";

const RETRY_MS = 5000;
/** Other programs delete a file before they make it anew, empty it, or write it in pieces. */
const PATIENCE_MS = 1000;
const REST_MS = 200;

export type CanvasRequests = Pick<Api["study"], "readCanvas" | "writeCanvas" | "findFiles">;

interface CanvasFilesOptions {
  /** Runs a step while nothing else touches a file. */
  runInTurn<Result>(step: () => Promise<Result>): Promise<Result>;
  getStudyPath(): string;
  onSaved(canvas: OpenCanvas): void;
}

/**
 * Keeps open canvases and their files the same. A save names what it was made from. When the file says
 * something else, nothing is written: the two drawings are joined, and the canvas is saved again.
 */
export class CanvasFiles {
  #backEnd: CanvasRequests;
  #options: CanvasFilesOptions;
  /** When a canvas' file is looked at again. */
  #timers = new WeakMap<OpenCanvas, ReturnType<typeof setTimeout>>();

  constructor(backEnd: CanvasRequests, options: CanvasFilesOptions) {
    this.#backEnd = backEnd;
    this.#options = options;
  }

  /** Gives a new canvas its drawing. */
  read(canvas: OpenCanvas): Promise<void> {
    return this.#options.runInTurn(async () => {
      const found = await this.#backEnd.readCanvas(canvas.path);
      if (!found) throw new Error("Its file has gone.");
      const scene = readScene(decode(found));
      canvas.disk = describe(found, scene);
      canvas.scene = await this.#bringHome(scene);
    });
  }

  /** Writes a canvas as it is now, unless its file says so already. */
  save(canvas: OpenCanvas): Promise<void> {
    return this.#options.runInTurn(() => this.#write(canvas));
  }

  /** Makes the file of a canvas anew that has gone. */
  saveAnew(canvas: OpenCanvas): Promise<void> {
    return this.#options.runInTurn(() => this.#write(canvas, { isAnew: true }));
  }

  /** Reads a canvas' file again, as it may say something else, and writes what it lacks. */
  look(canvas: OpenCanvas): Promise<void> {
    return this.#options.runInTurn(async () => {
      if (await this.#look(canvas)) await this.#write(canvas);
    });
  }

  /** Returns whether the canvas knows now what its file says. */
  async #look(canvas: OpenCanvas): Promise<boolean> {
    if (!canvas.disk || isAway(canvas)) return false;
    try {
      return await this.#takeIn(canvas, await this.#backEnd.readCanvas(canvas.path));
    } catch (error) {
      this.#fail(canvas, errorText(error));
      return false;
    }
  }

  async #write(canvas: OpenCanvas, { isAnew = false } = {}): Promise<void> {
    const { disk } = canvas;
    if (!disk || isAway(canvas)) return;
    if (canvas.brokenSince !== null && !isAnew) return; // the next look at the file writes it
    if (canvas.sent && !isAnew) {
      // Nobody knows what the file says.
      if (await this.#look(canvas)) await this.#write(canvas);
      return;
    }
    canvas.gather();
    const { revision, settled, scene } = canvas;
    if (revision === settled && !isAnew) return;
    const split = splitScene(scene);
    const pieces = encodeScene(split);
    const sizeBytes = pieces.reduce((sum, { length }) => sum + length, 0);
    if (split.drawing === disk.drawing && sizeBytes === disk.sizeBytes && !isAnew) {
      this.#settle(canvas, revision);
      return;
    }

    canvas.sent = keepStored(scene);
    try {
      const origin = isAnew ? null : disk.digest;
      const answer = await canvas.awaitDisk(this.#backEnd.writeCanvas(canvas.path, pieces, origin));
      if (isAway(canvas)) return; // nobody knows which file that was
      if ("refusal" in answer) {
        canvas.sent = null; // it surely hasn't got there
        if (await this.#takeIn(canvas, answer.refusal)) await this.#write(canvas);
        return;
      }
      const { digest } = answer;
      canvas.disk = { digest, scene: canvas.sent, drawing: split.drawing, sizeBytes };
    } catch (error) {
      this.#fail(canvas, errorText(error));
      return;
    }
    canvas.sent = null;
    canvas.brokenSince = null;
    this.#settle(canvas, revision);
    this.#options.onSaved(canvas);
  }

  /** Joins a canvas with what its file says. Returns false when that has to wait. */
  async #takeIn(canvas: OpenCanvas, found: FoundCanvas | null): Promise<boolean> {
    const { disk, sent } = canvas;
    if (!disk || isAway(canvas)) return false;
    const text = found && decode(found);
    let theirs: CanvasScene | null = null;
    let reason = "";
    try {
      theirs = text ? await this.#bringHome(readScene(text)) : null;
    } catch (error) {
      reason = errorText(error);
    }
    if (isAway(canvas)) return false;
    if (!found || !theirs) {
      canvas.brokenSince ??= performance.now();
      if (performance.now() - canvas.brokenSince < PATIENCE_MS) {
        this.#lookLater(canvas, REST_MS);
        return false;
      }
      if (!found || text !== "") {
        canvas.problem.setState(found ? { kind: "unsaved", reason } : { kind: "gone" });
        this.#lookLater(canvas, RETRY_MS);
        return false;
      }
    }
    canvas.brokenSince = null;
    if (theirs && found.digest !== disk.digest) {
      canvas.gather();
      const base = findBase(sent ? [disk.scene, sent] : [disk.scene], theirs);
      const { isDirty } = canvas;
      canvas.replace(isDirty ? joinScenes(base, canvas.scene, theirs) : theirs);
      if (!isDirty) canvas.settled = canvas.revision;
    }
    canvas.disk = theirs
      ? describe(found, theirs)
      : { ...disk, digest: found.digest, drawing: null };
    canvas.sent = null;
    if (!canvas.isDirty) this.#settle(canvas, canvas.revision);
    return true;
  }

  /**
   * Leads the cards of a copied or renamed study into it. Nothing is written for it: the next save
   * takes it along.
   */
  #bringHome(scene: CanvasScene): Promise<CanvasScene> {
    return followMovedCards(scene, this.#options.getStudyPath(), this.#backEnd.findFiles);
  }

  #settle(canvas: OpenCanvas, revision: number): void {
    canvas.settled = revision;
    canvas.problem.setState(null);
  }

  #fail(canvas: OpenCanvas, reason: string): void {
    canvas.problem.setState({ kind: "unsaved", reason });
    this.#lookLater(canvas, RETRY_MS);
  }

  #lookLater(canvas: OpenCanvas, delayMs: number): void {
    clearTimeout(this.#timers.get(canvas));
    this.#timers.set(
      canvas,
      setTimeout(() => void this.look(canvas), delayMs),
    );
  }
}

function isAway({ isClosed, isMoving }: OpenCanvas): boolean {
  return isClosed || isMoving;
}

function decode({ bytes }: FoundCanvas): string {
  return new TextDecoder().decode(bytes);
}

function describe({ digest, bytes }: FoundCanvas, scene: CanvasScene): KnownFile {
  const { drawing } = splitScene(scene);
  const [start = ""] = listPieces({ drawing, pictures: [] }, (text) => text, String);
  const isOurs = new TextDecoder().decode(bytes.subarray(0, start.length * 3)).startsWith(start);
  return {
    digest,
    scene: keepStored(scene),
    drawing: isOurs ? drawing : null,
    sizeBytes: bytes.length,
  };
}
