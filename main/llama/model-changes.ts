import { isCustomLlamaModelId } from "../../shared/local-models";
import { broadcast } from "../frame/windows";
import { readSettingsFromDisk, updateSettings } from "../settings/store";
import { llamaFiles, resolveModelInfoOrThrow, statModelFile } from "./models";
import { server } from "./server";

/** Deletes a model's file, and the record of one that the person added. */
export async function deleteModel(id: string): Promise<void> {
  const model = await resolveModelInfoOrThrow(id);
  await server.releaseModel(id);
  await llamaFiles.remove(model, async () => {
    const wasActive = (await readSettingsFromDisk()).llamaActiveModel === id;
    if (wasActive || isCustomLlamaModelId(id)) {
      await updateSettings((settings) => {
        settings.llamaCustomModels = settings.llamaCustomModels.filter((model) => model.id !== id);
        if (settings.llamaActiveModel === id) settings.llamaActiveModel = null;
      });
    }
    if (wasActive) broadcast("llama:model-event", { kind: "active-changed", id: null });
  });
}

/** Makes a model the one that answers from now on. A server that has another one is stopped. */
export async function setActiveModel(id: string): Promise<void> {
  const status = await statModelFile(id);
  if (status.kind === "absent") throw new Error(`model not installed: ${id}`);
  await updateSettings((settings) => {
    settings.llamaActiveModel = id;
  });
  await server.keepOnlyModel(id);
  broadcast("llama:model-event", { kind: "active-changed", id });
}
