import { type Dispatch, type SetStateAction, useEffect, useEffectEvent, useState } from "react";
import type { LocalModelsState, ModelDownloadEvent } from "../../shared/transcription";
import { followEvent, type ModelRows, newRows } from "./model-rows";

/** What the dialogs ask of an engine, and hear from it. */
export interface ModelEngine {
  getModelsState(): Promise<LocalModelsState>;
  downloadModel(id: string): Promise<void>;
  cancelDownload(id: string): Promise<void>;
  deleteModel(id: string): Promise<void>;
  setActiveModel(id: string): Promise<void>;
  onModelEvent(handler: (event: ModelDownloadEvent) => void): () => void;
}

/** The state of every model of an engine. It follows all downloads, whoever has started them. */
export function useModelRows(
  engine: ModelEngine,
  models: readonly { id: string; sizeBytes: number }[],
  onDone: (id: string) => void,
): [ModelRows, Dispatch<SetStateAction<ModelRows>>] {
  const [rows, setRows] = useState(() => newRows(models));
  const hearEvent = useEffectEvent((event: ModelDownloadEvent) => {
    setRows((rows) => followEvent(rows, event));
    if (event.kind === "done") onDone(event.id);
  });
  useEffect(() => engine.onModelEvent((event) => hearEvent(event)), [engine]);
  return [rows, setRows];
}
