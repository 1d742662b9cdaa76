import type { Api } from "../../../shared/bridge-contract";
import type { FileOrder } from "../../../shared/study";
import {
  applyReorder,
  fileOrderEquals,
  removePathFromOrder,
  renamePathInOrder,
} from "../../notes/file-order";
import { Store } from "../../stores/store";

const PERSIST_DEBOUNCE_MS = 400;

type OrderChange = (order: FileOrder) => FileOrder;

/** One study's order, from its opening until its last change is written. */
interface StudyOrder {
  studyRoot: string;
  /** As it is shown. */
  order: FileOrder;
  /** What the file says; `null` until it could be read. Before that nothing may be written. */
  stored: FileOrder | null;
  reading: Promise<void> | null;
  /** What was changed before the file had been read, to be done to what it says. */
  early: OrderChange[];
  timer?: ReturnType<typeof setTimeout>;
}

/** The order that a person gives to the open study's notes and topics. Its state is that order. */
export class FileOrderKeeper extends Store<FileOrder> {
  #backEnd: Pick<Api["study"], "readFileOrder" | "writeFileOrder">;
  #open: StudyOrder | null = null;

  constructor(backEnd: Pick<Api["study"], "readFileOrder" | "writeFileOrder">) {
    super({});
    this.#backEnd = backEnd;
  }

  /** Goes over to another study, or to none. What the last one still waits to have written is written. */
  setStudy = (studyRoot: string | null): void => {
    const last = this.#open;
    if ((last?.studyRoot ?? null) === studyRoot) return;
    this.#open = studyRoot === null ? null : makeStudyOrder(studyRoot);
    this.setState({});
    if (last) void this.#write(last);
    if (this.#open) void this.#read(this.#open);
  };

  /** Puts the names in a folder into an order. */
  reorder = (folderPath: string, names: readonly string[]): void =>
    this.#change((order, studyRoot) => applyReorder(order, studyRoot, folderPath, names));

  handleRename = (oldPath: string, newPath: string): void =>
    this.#change((order, studyRoot) => renamePathInOrder(order, studyRoot, oldPath, newPath));

  handleDelete = (path: string): void =>
    this.#change((order, studyRoot) => removePathFromOrder(order, studyRoot, path));

  /** Sends a change that still waits, as the window is about to go. */
  sayLastWords = (): void => {
    if (this.#open?.stored) void this.#write(this.#open);
  };

  #change(update: (order: FileOrder, studyRoot: string) => FileOrder): void {
    const study = this.#open;
    if (!study) return;
    const change: OrderChange = (order) => update(order, study.studyRoot);
    const order = change(study.order);
    if (!study.stored) study.early.push(change);
    else if (fileOrderEquals(order, study.order)) return;
    this.#show(study, order);
    clearTimeout(study.timer);
    study.timer = setTimeout(() => void this.#write(study), PERSIST_DEBOUNCE_MS);
  }

  #show(study: StudyOrder, order: FileOrder): void {
    study.order = order;
    if (study === this.#open) this.setState(order);
  }

  /** Never fails: `stored` tells whether it could be read. */
  #read(study: StudyOrder): Promise<void> {
    study.reading ??= this.#backEnd
      .readFileOrder(study.studyRoot)
      .then(
        (found) => {
          study.stored = found ?? {};
          const order = study.early.reduce((order, change) => change(order), study.stored);
          study.early = [];
          this.#show(study, order);
        },
        (error) => console.error("[useFileOrder.load]", error),
      )
      .finally(() => {
        study.reading = null;
      });
    return study.reading;
  }

  async #write(study: StudyOrder): Promise<void> {
    clearTimeout(study.timer);
    if (!study.stored && study.early.length > 0) await this.#read(study);
    const { stored, order, studyRoot } = study;
    if (!stored || fileOrderEquals(order, stored)) return;
    study.stored = order;
    try {
      await this.#backEnd.writeFileOrder(studyRoot, order);
    } catch (error) {
      console.error("[useFileOrder.save]", error);
      if (study.stored === order) study.stored = stored; // the next change writes the whole map again
    }
  }
}

function makeStudyOrder(studyRoot: string): StudyOrder {
  return { studyRoot, order: {}, stored: null, reading: null, early: [] };
}
