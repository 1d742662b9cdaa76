import type { LlamaCustomModel } from "./settings";
import type { LocalModelsState } from "./transcription";

/** The offline AI models: those the application offers, then those added from the model hub. */
export interface LlamaModelsState extends LocalModelsState {
  customModels: LlamaCustomModel[];
}

export type LlamaServerState =
  | { kind: "stopped" }
  | { kind: "starting"; modelId: string }
  | {
      kind: "ready";
      modelId: string;
      /** Such as "http://127.0.0.1:8080". */
      baseUrl: string;
      /** -1 when unknown. */
      pid: number;
    }
  | {
      kind: "crashed";
      modelId: string;
      /** `null` when a signal ended the server, or when no way of starting it worked. */
      exitCode: number | null;
      message: string;
    };

export type LlamaServerEvent =
  { kind: "state"; state: LlamaServerState } | { kind: "log"; line: string };

/** What the model server can compute on. */
export interface LlamaDeviceState {
  /** One line for each device, as the server lists them. */
  devices: string[];
  /** Such as "Metal" or "CPU fallback". */
  activeBackend?: string;
  gpuLikelyAvailable: boolean;
  /** Why there is no list. */
  error?: string;
}

/** A repository that a search of the model hub found. */
export interface HfModelSummary {
  /** Owner and name, joined by "/". */
  id: string;
  author: string;
  /** As the hub writes it. */
  lastModified?: string;
  downloads?: number;
  likes?: number;
  tags?: string[];
}

/** A model file of a repository. */
export interface HfGgufFile {
  filename: string;
  url: string;
  sizeBytes: number;
  /** How the model was compressed, such as "Q4_K_M"; empty when the name doesn't tell. */
  quantLabel: string;
}

/** Adds a file of the model hub to the offline AI models. */
export interface InstallCustomGgufRequest extends HfGgufFile {
  repoId: string;
  displayName: string;
}
