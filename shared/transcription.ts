/** Whether the program of a local engine, for transcription or for offline AI, was found. */
export type EngineStatus =
  { available: true; binaryPath: string } | { available: false; reason: string };

/** The models of a local engine. */
export interface LocalModelsState {
  /** Id of the model in use. */
  active: string | null;
  models: ModelFileStatus[];
}

export type ModelFileStatus =
  | {
      kind: "present";
      id: string;
      sizeBytes: number;
      /** ISO 8601. */
      installedAt: string;
    }
  | { kind: "absent"; id: string };

/** What happens to a model of a local engine. Only offline AI reports "active-changed". */
export type ModelDownloadEvent =
  | { kind: "start"; id: string; totalBytes: number }
  | { kind: "progress"; id: string; downloadedBytes: number; totalBytes: number }
  | { kind: "verify"; id: string }
  | { kind: "done"; id: string; sizeBytes: number }
  | { kind: "error"; id: string; message: string }
  | { kind: "cancelled"; id: string }
  | { kind: "active-changed"; id: string | null };

export interface TranscriptionRequest {
  /** Names the job in its events; the back end makes one up when it is left out. */
  jobId?: string;
  /** The recording. */
  audioAbsPath: string;
  /** Left out, the active model. */
  modelId?: string;
  /** A language code; left out or "auto", the language is detected. */
  language?: string;
}

export interface TranscriptionResult {
  /** One line for each segment that has text. */
  text: string;
  /** The language code that the engine reports. */
  language?: string;
  segments: TranscriptionSegment[];
  durationSec: number;
  modelId: string;
  /** How long the transcription took. */
  elapsedMs: number;
}

export interface TranscriptionSegment {
  /** In seconds from the beginning of the recording, as is `end`. */
  start: number;
  end: number;
  text: string;
}

export type TranscriptionJobEvent = { jobId: string } & (
  | { kind: "preparing" }
  | {
      kind: "progress";
      /** 0 to 0.99; "done" stands for the rest. */
      ratio: number;
    }
  | { kind: "done"; result: TranscriptionResult }
  | { kind: "error"; message: string }
  | { kind: "cancelled" }
);
