export interface SnapshotSummary {
  /** When it was taken; also its name in requests. */
  ts: string;
  hash: string;
  byteSize: number;
  preview: string;
}

export interface SnapshotFileSummary {
  relativePath: string;
  snapshotCount: number;
  latestTs: string;
}

export interface RecoveryResult {
  ok: boolean;
  error?: string;
  /** The new note, after saving a snapshot as one. */
  path?: string;
}

/** The snapshot of a note that a closing window could not write to its file. */
export interface LastWords {
  vaultRoot: string;
  relativePath: string;
  ts: string;
}
