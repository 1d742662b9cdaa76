/*
 * Joins the `llama:` channels to the functions that do the work, after two chores at the start:
 * tidying the model files and ending a server left behind. The handlers hand back what their
 * function returns, except for the download, which answers at once and leaves the rest to events.
 */
import { createIpcHandler } from "../frame/ipc";
import { getDeviceState } from "./devices";
import { installCustomGguf, listHuggingFaceGgufFiles, searchHuggingFace } from "./hub-models";
import { getLlamaEngineStatus } from "./launching";
import { endLeftServer } from "./left-server";
import { deleteModel, setActiveModel } from "./model-changes";
import { downloadModel, getModelsState, llamaFiles } from "./models";
import { currentServerState, ensureLlamaServerRunning, stopServer } from "./server";

export function registerLlamaHandlers(): void {
  llamaFiles.keepTidy();
  // Nobody waits for this, so the channels below are registered without delay, and a failure is
  // only logged.
  endLeftServer().catch((error) => console.error("[llama] a server may still run", error));
  createIpcHandler("llama:get-engine-status", () => getLlamaEngineStatus());
  createIpcHandler("llama:get-models-state", () => getModelsState());
  createIpcHandler("llama:download-model", (_sender, id) => {
    // The braces keep the promise from being returned, so the window isn't held up until the
    // download ends; the empty `catch` keeps a failure from becoming an unhandled rejection.
    downloadModel(id).catch(() => {}); // its events tell
  });
  createIpcHandler("llama:cancel-download", (_sender, id) => llamaFiles.cancelDownload(id));
  createIpcHandler("llama:delete-model", (_sender, id) => deleteModel(id));
  createIpcHandler("llama:set-active-model", (_sender, id) => setActiveModel(id));
  createIpcHandler("llama:ensure-server", (_sender, modelId) => ensureLlamaServerRunning(modelId));
  createIpcHandler("llama:stop-server", () => stopServer());
  createIpcHandler("llama:get-server-state", () => currentServerState());
  createIpcHandler("llama:get-device-state", () => getDeviceState());
  createIpcHandler("llama:search-hf", (_sender, query) => searchHuggingFace(query));
  createIpcHandler("llama:list-hf-gguf", (_sender, repoId) => listHuggingFaceGgufFiles(repoId));
  createIpcHandler("llama:install-custom-gguf", (_sender, request) => installCustomGguf(request));
}
