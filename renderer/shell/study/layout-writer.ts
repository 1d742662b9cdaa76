import type { Api } from "../../../shared/bridge-contract";
import type { PersistedWorkspace } from "../../../shared/study";
import { toPersisted } from "../../workspace/reducer";
import type { Workspace } from "../../workspace/workspace";

const WORKSPACE_PERSIST_MS = 300;

/** Keeps one open study's tabs and panes on disk, a moment after each change. */
export class LayoutWriter {
  #backEnd: Api["study"];
  #workspace: Workspace;
  #studyPath: string;
  #written: PersistedWorkspace | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #unsubscribe: () => void;

  constructor(backEnd: Api["study"], workspace: Workspace, studyPath: string) {
    this.#backEnd = backEnd;
    this.#workspace = workspace;
    this.#studyPath = studyPath;
    this.#unsubscribe = workspace.subscribe(() => this.#schedule());
    this.#schedule(); // the first write also marks the folder as a study
  }

  /** Writes a change that still waits, or whatever there is. */
  async flush({ isForced = false } = {}): Promise<void> {
    clearTimeout(this.#timer);
    const layout = toPersisted(this.#workspace.getState());
    if (!isForced && isSameLayout(layout, this.#written)) return;
    this.#written = layout;
    try {
      await this.#backEnd.writeWorkspace(this.#studyPath, layout);
    } catch (error) {
      this.#written = null; // so that the next change, or the study's end, tries again
      throw error;
    }
  }

  /** Writes for the last time. */
  end(): Promise<void> {
    this.#unsubscribe();
    return this.flush();
  }

  #schedule(): void {
    if (isSameLayout(toPersisted(this.#workspace.getState()), this.#written)) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush().catch(() => {}), WORKSPACE_PERSIST_MS);
  }
}

/** The workspace's values are replaced when they change, never changed in place. */
function isSameLayout(a: PersistedWorkspace, b: PersistedWorkspace | null): boolean {
  return b !== null && (Object.keys(a) as (keyof typeof a)[]).every((key) => a[key] === b[key]);
}
