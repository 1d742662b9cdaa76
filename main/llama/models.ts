/*
 * Turns the id of a chat model into the details the engine needs, and reads or downloads its file
 * through one shared `ModelFiles`. The application's own list and the person's additions both pass
 * through `resolveLlamaModel`, which gives them one shape. The lookups that take just an id read
 * the settings at the time of the call, since no copy of them is kept here.
 */
import type { LlamaModelsState } from "../../shared/llama";
import { isCustomLlamaModelId, LLAMA_MODELS } from "../../shared/local-models";
import type { LlamaCustomModel } from "../../shared/settings";
import type { ModelFileStatus } from "../../shared/transcription";
import { runObservedOperation } from "../frame/observed-operation";
import { type ModelFile, ModelFiles } from "../local-models/model-files";
import { readSettingsFromDisk } from "../settings/store";

const UNKNOWN_MODEL = "unknown llama model id";

/** A chat model as the engine uses it, whether the application offers it or the person added it. */
export interface ResolvedLlamaModel extends ModelFile {
  label: string;
  /** In tokens, as is `nativeContextMax`. */
  defaultContext: number;
  nativeContextMax: number;
  source: "curated" | "custom";
}

export const llamaFiles = new ModelFiles({
  folderName: "llama-models",
  event: "llama:model-event",
  activeSetting: "llamaActiveModel",
  // An id that resolves to nothing becomes an empty array, which `flatMap` drops, so the list
  // holds no null.
  listModels: ({ llamaCustomModels }) =>
    [...LLAMA_MODELS, ...llamaCustomModels].flatMap(
      ({ id }) => resolveLlamaModel(id, llamaCustomModels) ?? [],
    ),
  unknownModel: UNKNOWN_MODEL,
  isPlausibleSize: () => true, // the hub's files are of any size
});

/** The folder of the chat models. */
export function llamaModelsDir(): string {
  return llamaFiles.folder();
}

export function resolveLlamaModel(
  id: string,
  customModels: readonly LlamaCustomModel[],
): ResolvedLlamaModel | null {
  // The id alone decides which list is searched: a custom one is not looked for among the curated
  // models, nor the other way round.
  if (!isCustomLlamaModelId(id)) {
    const model = LLAMA_MODELS.find((model) => model.id === id);
    return model ? { ...model, source: "curated" } : null;
  }
  const model = customModels.find((model) => model.id === id);
  if (!model) return null;
  const label = `${model.displayName} · ${model.quantLabel}`;
  return { ...model, label, sha256: "", source: "custom" };
}

async function resolveModelInfo(id: string): Promise<ResolvedLlamaModel | null> {
  return resolveLlamaModel(id, (await readSettingsFromDisk()).llamaCustomModels);
}

export async function resolveModelInfoOrThrow(id: string): Promise<ResolvedLlamaModel> {
  const model = await resolveModelInfo(id);
  if (!model) throw new Error(`${UNKNOWN_MODEL}: ${id}`);
  return model;
}

export async function getModelsState(): Promise<LlamaModelsState> {
  // One read serves both the file states and the custom models, so the two can't come from
  // different versions of the settings.
  const settings = await readSettingsFromDisk();
  return { ...(await llamaFiles.readState(settings)), customModels: settings.llamaCustomModels };
}

export async function statModelFile(id: string): Promise<ModelFileStatus> {
  const model = await resolveModelInfo(id);
  // An unknown id counts as absent here, where `resolveModelInfoOrThrow` would fail.
  return model ? llamaFiles.readStatus(model) : { kind: "absent", id };
}

export async function downloadModel(id: string): Promise<void> {
  await runObservedOperation("llama.download-model", () => llamaFiles.download(id), {
    id,
    retryable: true,
  });
}
