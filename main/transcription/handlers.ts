/*
 * Connects the window's `whisper:` requests with the engine, the models and the jobs. Registering
 * also clears away files of an earlier start and makes quitting wait for running jobs.
 */
import { randomUUID } from "node:crypto";
import { createIpcHandler } from "../frame/ipc";
import { finishBeforeQuit } from "../frame/quitting";
import { getEngineStatus } from "./engine";
import { removeLeftFiles } from "./job-files";
import { cancelTranscription, jobsSettled, transcribe } from "./jobs";
import { deleteModel, getModelsState, setActiveModel, whisperFiles } from "./models";

export function registerTranscriptionHandlers(): void {
  whisperFiles.keepTidy();
  void removeLeftFiles().catch((error) => console.error("[transcription] left files stay", error));
  // `jobsSettled` resolves after the jobs have removed their temporary files, so a normal quit
  // leaves none to the next start.
  finishBeforeQuit("transcriptions", jobsSettled);
  createIpcHandler("whisper:get-engine-status", () => getEngineStatus());
  createIpcHandler("whisper:get-models-state", () => getModelsState());
  // The promise isn't returned, so the request is answered at once and not when the download ends.
  createIpcHandler("whisper:download-model", (_sender, id) => {
    whisperFiles.download(id).catch(() => {}); // its events tell
  });
  createIpcHandler("whisper:cancel-download", (_sender, id) => whisperFiles.cancelDownload(id));
  createIpcHandler("whisper:delete-model", (_sender, id) => deleteModel(id));
  createIpcHandler("whisper:set-active-model", (_sender, id) => setActiveModel(id));
  // An empty id is replaced too, since events and cancelling go by it.
  createIpcHandler("whisper:transcribe", (_sender, request) =>
    transcribe({ ...request, jobId: request.jobId || randomUUID() }),
  );
  createIpcHandler("whisper:cancel-transcription", (_sender, jobId) => cancelTranscription(jobId));
}
