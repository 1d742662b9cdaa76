import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { EventName } from "../../shared/bridge-contract";
import type { AppSettings } from "../../shared/settings";
import type {
  LocalModelsState,
  ModelDownloadEvent,
  ModelFileStatus,
} from "../../shared/transcription";
import { retryWhileHeld } from "../frame/atomic-write";
import { downloadFile, PARTIAL_ENDING } from "../frame/download";
import { appFolders } from "../frame/folders";
import { finishBeforeQuit, onQuit } from "../frame/quitting";
import { SerialQueues } from "../frame/serial-queues";
import { broadcast } from "../frame/windows";
import { readSettingsFromDisk, updateSettings } from "../settings/store";
import { askHub, readBody } from "./hub";

const PROGRESS_INTERVAL_MS = 100;

/** A model as its file is concerned, whichever engine runs it. */
export interface ModelFile {
  id: string;
  filename: string;
  url: string;
  /** As expected. */
  sizeBytes: number;
  /** Empty when the file isn't checked. */
  sha256: string;
}

/** What tells the engines' models apart. */
interface EngineModels {
  /** In the user-data folder. */
  folderName: string;
  event: Extract<EventName, "whisper:model-event" | "llama:model-event">;
  activeSetting: "transcriptionActiveModel" | "llamaActiveModel";
  /** All that the person can choose from, in the order in which they see them. */
  listModels: (settings: AppSettings) => readonly ModelFile[];
  /** Begins the message about an id that none of them has. */
  unknownModel: string;
  /** Whether a file of this size can be the model. */
  isPlausibleSize: (sizeBytes: number, model: ModelFile) => boolean;
}

/** The model files of one engine: which are there, and how they come and go. */
export class ModelFiles {
  #engine: EngineModels;
  /** The running downloads by model id. */
  #activeDownloads = new Map<string, AbortController>();
  /** What changes a model's file waits for its turn there. */
  #turns = new SerialQueues();
  #leftoversGone: Promise<void> = Promise.resolve();

  constructor(engine: EngineModels) {
    this.#engine = engine;
  }

  /** Clears away what a crash has cut short, and has the program's end leave nothing either. */
  keepTidy(): void {
    this.#leftoversGone = this.#removeLeftovers();
    onQuit(() => {
      for (const download of this.#activeDownloads.values()) download.abort();
    });
    finishBeforeQuit(this.#engine.folderName, () => this.#turns.settled());
  }

  folder(): string {
    return join(appFolders().userData, this.#engine.folderName);
  }

  /** Which models are there, and which is in use: the chosen one, else the first that is there. */
  async readState(settings: AppSettings): Promise<LocalModelsState> {
    const models = await Promise.all(
      this.#engine.listModels(settings).map((model) => this.readStatus(model)),
    );
    const present = models.filter(({ kind }) => kind === "present").map(({ id }) => id);
    const chosen = settings[this.#engine.activeSetting];
    const active = present.find((id) => id === chosen) ?? present[0] ?? null;
    return { active, models };
  }

  async readStatus(model: ModelFile): Promise<ModelFileStatus> {
    const { id, filename } = model;
    const file = await stat(join(this.folder(), filename)).catch(() => null);
    if (!file?.isFile() || !this.#engine.isPlausibleSize(file.size, model)) {
      return { kind: "absent", id };
    }
    return { kind: "present", id, sizeBytes: file.size, installedAt: file.mtime.toISOString() };
  }

  /** Resolves when the model has arrived, or its download was cancelled. */
  async download(id: string): Promise<void> {
    if (this.#activeDownloads.has(id)) return;
    const cancelling = new AbortController();
    this.#activeDownloads.set(id, cancelling);
    try {
      await this.#turns.run(id, () => this.#download(id, cancelling.signal));
    } finally {
      this.#activeDownloads.delete(id);
    }
  }

  cancelDownload(id: string): void {
    this.#activeDownloads.get(id)?.abort();
  }

  /** Deletes the file, and all of it that is still arriving. `then` forgets what belongs to it. */
  async remove({ id, filename }: ModelFile, then: () => Promise<void>): Promise<void> {
    this.cancelDownload(id);
    await this.#turns.run(id, async () => {
      await retryWhileHeld(() => rm(join(this.folder(), filename), { force: true }));
      await then();
    });
  }

  async #download(id: string, signal: AbortSignal): Promise<void> {
    const models = this.#engine.listModels(await readSettingsFromDisk());
    const model = models.find((model) => model.id === id);
    if (!model) throw new Error(`${this.#engine.unknownModel}: ${id}`);
    await this.#leftoversGone;
    try {
      const sizeBytes = await this.#install(model, signal);
      await this.#makeActiveIfNone(id);
      this.#tell({ kind: "done", id, sizeBytes });
    } catch (error) {
      if (signal.aborted) return this.#tell({ kind: "cancelled", id });
      const message = error instanceof Error ? error.message : String(error);
      this.#tell({ kind: "error", id, message });
      throw error;
    }
  }

  /** Returns the size of the installed file. */
  async #install(model: ModelFile, signal: AbortSignal): Promise<number> {
    const { id, filename } = model;
    const response = await askHub(model.url, signal);
    if (!response.ok || !response.body) {
      await response.body?.cancel();
      throw new Error(`Download failed (${response.status}) for ${filename}`);
    }
    const totalBytes = Number(response.headers.get("content-length")) || model.sizeBytes;
    this.#tell({ kind: "start", id, totalBytes });

    let lastProgressAt = Number.NEGATIVE_INFINITY;
    return downloadFile({
      source: readBody(response),
      target: join(this.folder(), filename),
      signal,
      onProgress: (downloadedBytes) => {
        const now = performance.now();
        if (now - lastProgressAt <= PROGRESS_INTERVAL_MS) return;
        lastProgressAt = now;
        this.#tell({ kind: "progress", id, downloadedBytes, totalBytes });
      },
      check: ({ sha256, receivedBytes }) => {
        this.#tell({ kind: "verify", id });
        const expected = model.sha256.toLowerCase();
        if (expected !== "" && sha256 !== expected) {
          const digests = `expected ${model.sha256}, got ${sha256}`;
          throw new Error(`Checksum mismatch for ${filename} (${digests})`);
        }
        if (!this.#engine.isPlausibleSize(receivedBytes, model)) {
          throw new Error(`Only a part of ${filename} has arrived. Please try again.`);
        }
      },
    });
  }

  async #makeActiveIfNone(id: string): Promise<void> {
    const { activeSetting } = this.#engine;
    if ((await readSettingsFromDisk())[activeSetting]) return;
    await updateSettings((settings) => {
      settings[activeSetting] ||= id;
    });
  }

  async #removeLeftovers(): Promise<void> {
    const names = await readdir(this.folder()).catch(() => []); // there is none before the first model
    for (const name of names.filter((name) => name.endsWith(PARTIAL_ENDING))) {
      await rm(join(this.folder(), name), { force: true }).catch((error) =>
        console.error("[models] half a model could not be removed", error),
      );
    }
  }

  #tell(event: ModelDownloadEvent): void {
    broadcast(this.#engine.event, event);
  }
}
