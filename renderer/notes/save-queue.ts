import { Text } from "@codemirror/state";
import type { Api } from "../../shared/bridge-contract";
import type { JoinedText } from "../../shared/join-texts";
import { withPlainLineEnds } from "../../shared/line-ends";
import type { FoundText } from "../../shared/saves";
import { SerialQueue } from "../../shared/serial-queue";
import { errorText } from "../ui/error-text";
import { NoteFile } from "./note-file";
import type { OpenNote } from "./open-note";

const RETRY_MS = 5000;

type FileRequests = Pick<Api["study"], "readFile" | "lookAtFile" | "writeFile">;

interface SaveQueueEvents {
  /** The note's text, joined with one from elsewhere. `isOwn` tells that this program wrote that. */
  onNews(note: OpenNote, joined: JoinedText, isOwn: boolean): void;
  /** The note's file was written. */
  onSaved(note: OpenNote): void;
}

/**
 * Keeps open notes and their files the same. All that touches the files runs here, one step after
 * another. What a step means is for the `NoteFile` to say.
 *
 * A save names the text that it was made from. When the file says something else, nothing is written:
 * the two are joined, and the note is saved again.
 */
export class SaveQueue {
  #backEnd: FileRequests;
  #events: SaveQueueEvents;
  #queue = new SerialQueue();
  /** When a note's file is looked at again. */
  #timers = new WeakMap<OpenNote, ReturnType<typeof setTimeout>>();

  constructor(backEnd: FileRequests, events: SaveQueueEvents) {
    this.#backEnd = backEnd;
    this.#events = events;
  }

  /** Runs a step while nothing else touches a file. */
  run<Result>(step: () => Result | Promise<Result>): Promise<Result> {
    return this.#queue.run(step);
  }

  /** Gives a new note its text. The other steps go on meanwhile: a cloud may take minutes to fetch one. */
  async read(note: OpenNote): Promise<void> {
    let reading = Promise.resolve(false);
    while (!(await reading)) {
      await this.run(() => {
        reading = this.#read(note);
      });
    }
  }

  /** Writes a note as it reads now, unless its file says so already. */
  save(note: OpenNote): Promise<void> {
    const { text, revision } = note;
    return this.run(async () => {
      if (revision > note.settled) await this.#write(note, { text, revision });
    });
  }

  /** Makes the file of a note anew that has gone. */
  saveAnew(note: OpenNote): Promise<void> {
    return this.run(() => this.#write(note, note, { isAnew: true }));
  }

  /** Reads a note's file again, as it may say something else, and writes what it lacks. */
  look(note: OpenNote): Promise<void> {
    return this.run(() => this.#lookAndWrite(note));
  }

  /** Returns false when the file has moved meanwhile: what was read may be another note's. */
  async #read(note: OpenNote): Promise<boolean> {
    const askedAt = performance.now();
    const { path } = note;
    const hasMoved = () => (note.isMoving || note.path !== path) && !note.isClosed;
    let content: string;
    try {
      content = await this.#backEnd.readFile(path);
    } catch (error) {
      if (hasMoved()) return false;
      throw error;
    }
    if (hasMoved()) return false;
    note.disk = new NoteFile(content);
    note.text = Text.of(withPlainLineEnds(content).split("\n"));
    note.shown = note.text;
    note.settled = ++note.revision;
    // Another program may still be writing it.
    this.#lookLater(note, note.disk.watch(askedAt, performance.now()));
    return true;
  }

  async #lookAndWrite(note: OpenNote): Promise<void> {
    if (await this.#look(note)) await this.#write(note, note);
  }

  async #write(
    note: OpenNote,
    { text, revision }: Pick<OpenNote, "text" | "revision">,
    { isAnew = false } = {},
  ): Promise<void> {
    const { disk } = note;
    if (note.isClosed || !disk || note.isMoving) return;
    const askedAt = performance.now();
    const step = disk.planSave(text, { isAnew, now: askedAt });
    switch (step.kind) {
      case "wait":
        if (step.forMs !== null) this.#lookLater(note, step.forMs);
        return;
      case "look":
        return this.#lookAndWrite(note);
      case "nothing":
        note.settled = revision;
        return;
    }

    const { content, texts } = step;
    let refusal: FoundText | undefined;
    try {
      refusal = await note.awaitDisk(this.#backEnd.writeFile(note.path, content, { texts }));
    } catch (error) {
      this.#fail(note, error);
      return;
    }
    if (note.isMoving) return; // nobody knows which file that was
    if (!refusal?.wasReplaced) disk.hearAnswer(content);
    if (refusal) {
      if (this.#takeIn(note, refusal, askedAt)) await this.#write(note, note);
      return;
    }
    const waitMs = disk.takeSaved(content, askedAt, performance.now());
    if (waitMs !== null) this.#lookLater(note, waitMs);
    note.settled = revision;
    note.problem.setState(null);
    this.#events.onSaved(note);
  }

  /** Returns whether the note knows now what its file says. */
  async #look(note: OpenNote): Promise<boolean> {
    if (note.isClosed || !note.disk) return false;
    const askedAt = performance.now();
    try {
      return this.#takeIn(note, await this.#backEnd.lookAtFile(note.path), askedAt);
    } catch (error) {
      this.#fail(note, error);
      return false;
    }
  }

  /** Joins the note with what its file says. Returns false when that has to wait. */
  #takeIn(note: OpenNote, found: FoundText, askedAt: number): boolean {
    const { disk } = note;
    if (note.isClosed || !disk || note.isMoving) return false;
    const taken = disk.take(found, note, askedAt, performance.now());
    if (taken.kind === "gone") note.problem.setState({ kind: "gone" });
    if (taken.kind !== "known") {
      this.#lookLater(note, taken.kind === "wait" ? taken.forMs : RETRY_MS);
      return false;
    }
    if (taken.joined) {
      note.settled = note.revision; // what is queued lacks the other's words
      this.#events.onNews(note, taken.joined, found.isOwn);
    }
    if (note.text.toString() === withPlainLineEnds(disk.text)) {
      note.settled = note.revision;
      note.problem.setState(null);
    }
    return true;
  }

  #fail(note: OpenNote, error: unknown): void {
    note.disk?.takeFailure();
    note.problem.setState({ kind: "unsaved", reason: errorText(error) });
    this.#lookLater(note, RETRY_MS);
  }

  #lookLater(note: OpenNote, delayMs: number): void {
    clearTimeout(this.#timers.get(note));
    this.#timers.set(
      note,
      setTimeout(() => void this.look(note), delayMs),
    );
  }
}
