/*
 * Applies the shared handling of model files to the voice models and keeps the active one in the
 * settings. Functions that take an id look it up in the table first, so an unknown id throws
 * before a file or setting is touched.
 */
import { WHISPER_MODELS, type WhisperModelInfo } from "../../shared/local-models";
import type { LocalModelsState, ModelFileStatus } from "../../shared/transcription";
import { ModelFiles } from "../local-models/model-files";
import { readSettingsFromDisk, updateSettings } from "../settings/store";

const UNKNOWN_MODEL = "unknown whisper model id";

export const whisperFiles = new ModelFiles({
  folderName: "whisper-models",
  event: "whisper:model-event",
  activeSetting: "transcriptionActiveModel",
  listModels: () => WHISPER_MODELS,
  unknownModel: UNKNOWN_MODEL,
  isPlausibleSize: isPlausibleModelSize,
});

/** The folder of the voice models. */
export function modelsDir(): string {
  return whisperFiles.folder();
}

export function getWhisperModelInfo(id: string): WhisperModelInfo {
  const model = WHISPER_MODELS.find((model) => model.id === id);
  if (!model) throw new Error(`${UNKNOWN_MODEL}: ${id}`);
  return model;
}

/** The sizes in the table are rounded; a file well below that is only a part of the model. */
function isPlausibleModelSize(sizeBytes: number, model: { sizeBytes: number }): boolean {
  // For a table entry of 100 MB, a file of 75 MB passes and one of 74 MB doesn't.
  return sizeBytes >= 0.75 * model.sizeBytes;
}

export async function getModelsState(): Promise<LocalModelsState> {
  return whisperFiles.readState(await readSettingsFromDisk());
}

export async function statModelFile(id: string): Promise<ModelFileStatus> {
  return whisperFiles.readStatus(getWhisperModelInfo(id));
}

export async function deleteModel(id: string): Promise<void> {
  await whisperFiles.remove(getWhisperModelInfo(id), async () => {
    // This look spares a write when another model is active. The same test is repeated inside the
    // update, as the choice may have changed in between.
    if ((await readSettingsFromDisk()).transcriptionActiveModel !== id) return;
    await updateSettings((settings) => {
      if (settings.transcriptionActiveModel === id) settings.transcriptionActiveModel = null;
    });
  });
}

export async function setActiveModel(id: string): Promise<void> {
  // Checked before the setting is written, so an absent model isn't made active; a status other
  // than "absent" is accepted.
  const status = await statModelFile(id);
  if (status.kind === "absent") throw new Error(`model not installed: ${id}`);
  await updateSettings((settings) => {
    settings.transcriptionActiveModel = id;
  });
}
