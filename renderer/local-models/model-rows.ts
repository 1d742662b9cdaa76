import { isCustomLlamaModelId } from "../../shared/local-models";
import type { ModelDownloadEvent, ModelFileStatus } from "../../shared/transcription";
import { errorText } from "../ui/error-text";

/** What a dialog knows of one model. */
export interface ModelRowState {
  installed: boolean;
  /** Under way, its verification included. */
  installing: boolean;
  /** In bytes, as is `total`. */
  downloaded: number;
  total: number;
  /** Why the last download failed. */
  error?: string;
}

/** By model id. */
export type ModelRows = Readonly<Record<string, ModelRowState>>;

/** One for each model that is offered. Those from the hub come with what happens to them. */
export function newRows(models: readonly { id: string; sizeBytes: number }[]): ModelRows {
  return Object.fromEntries(models.map(({ id, sizeBytes }) => [id, newRow(sizeBytes)]));
}

function newRow(total: number): ModelRowState {
  return { installed: false, installing: false, downloaded: 0, total };
}

/** The rows after what has happened to a model, whoever asked for it. */
export function followEvent(rows: ModelRows, event: ModelDownloadEvent): ModelRows {
  if (event.kind === "active-changed") return rows;
  const row = rows[event.id] ?? newRow(0);
  return { ...rows, [event.id]: followRowEvent(row, event) };
}

function followRowEvent(
  row: ModelRowState,
  event: Exclude<ModelDownloadEvent, { kind: "active-changed" }>,
): ModelRowState {
  switch (event.kind) {
    case "start":
      return {
        ...row,
        installing: true,
        downloaded: 0,
        total: event.totalBytes,
        error: undefined,
      };
    case "progress": {
      const { downloadedBytes: downloaded, totalBytes: total } = event;
      return { ...row, installing: true, downloaded, total };
    }
    case "verify":
      return { ...row, installing: true, downloaded: row.total };
    case "done": {
      const { sizeBytes } = event;
      return {
        ...row,
        installing: false,
        installed: true,
        downloaded: sizeBytes,
        total: sizeBytes,
      };
    }
    case "cancelled":
      return { ...row, installing: false, downloaded: 0 };
    case "error":
      return { ...row, installing: false, error: errorText(event.message) };
  }
}

/**
 * The rows as the files on disk tell. Those of running downloads go on, and models from the hub are
 * only told of when they are there.
 */
export function followFiles(rows: ModelRows, files: readonly ModelFileStatus[]): ModelRows {
  const next = { ...rows };
  for (const file of files) {
    const row = rows[file.id];
    if (!isCustomLlamaModelId(file.id)) {
      if (row) next[file.id] = { ...row, installed: file.kind === "present" };
    } else if (file.kind === "present") {
      const { sizeBytes } = file;
      const isHere = { installed: true, installing: false };
      next[file.id] = { ...row, ...isHere, downloaded: sizeBytes, total: sizeBytes };
    }
  }
  return next;
}

/** The rows after a removal: what the others had counted begins anew. */
export function followRemoval(rows: ModelRows, files: readonly ModelFileStatus[]): ModelRows {
  const next = followFiles(rows, files);
  return Object.fromEntries(
    Object.entries(next).map(([id, row]) => [
      id,
      isCustomLlamaModelId(id) ? row : { ...row, downloaded: 0 },
    ]),
  );
}
