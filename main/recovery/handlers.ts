/*
 * Offers the snapshots of notes to the windows: listing and reading them, restoring one, or saving
 * one as a new note. Registering also starts the upkeep, which prunes once the caches are filled
 * and then every 30 minutes, and makes quitting wait for snapshots still to come.
 */
import { startIntervalTask } from "../frame/interval-task";
import { createIpcHandler } from "../frame/ipc";
import { finishBeforeQuit } from "../frame/quitting";
import { turnsSettled } from "../notes/turns";
import { getSnapshotImpl, listFilesWithSnapshotsImpl, listForFileImpl } from "./browsing";
import { restoreImpl, saveAsNewImpl } from "./restoring";
import { hydrateCaches, pruneAll, snapshotsSettled } from "./snapshots";

const PRUNE_INTERVAL_MS = 30 * 60 * 1000;

export function registerRecoveryHandlers(): void {
  createIpcHandler("recovery:list-for-file", (_sender, root, path) => listForFileImpl(root, path));
  createIpcHandler("recovery:get-snapshot", (_sender, root, path, ts) =>
    getSnapshotImpl(root, path, ts),
  );
  createIpcHandler("recovery:restore", (_sender, root, path, ts) => restoreImpl(root, path, ts));
  createIpcHandler("recovery:save-as-new", (_sender, root, path, ts, newName) =>
    saveAsNewImpl(root, path, ts, newName),
  );
  createIpcHandler("recovery:list-files-with-snapshots", (_sender, root) =>
    listFilesWithSnapshotsImpl(root),
  );
  // A note that is still being written offers its snapshot at the end of its turn.
  finishBeforeQuit("snapshots", () => turnsSettled().then(snapshotsSettled));

  // Pruning waits for the caches to be filled. Registration waits for neither, and a failure is
  // only logged, so the timer below starts in any case.
  hydrateCaches()
    .then(pruneAll)
    .catch((error) => console.error("[snapshots] initial hydrate/prune failed", error));
  startIntervalTask({ name: "snapshots.prune", intervalMs: PRUNE_INTERVAL_MS, task: pruneAll });
}
