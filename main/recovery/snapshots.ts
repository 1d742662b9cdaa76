import { createHash } from "node:crypto";
import { rename, rm } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import { relativePath } from "../../shared/paths";
import type { LastWords } from "../../shared/recovery";
import { atomicWriteFile, LONGEST_FILE_NAME } from "../frame/atomic-write";
import { fanOut } from "../frame/fan-out";
import { makeFolder } from "../frame/make-folder";
import { SerialQueues } from "../frame/serial-queues";
import { isTaken } from "../notes/names";
import { changeKeptWords } from "./kept-words";
import { appendLine, readLastEntry, readLines, readTs, type SnapshotEntry } from "./snapshot-lines";
import {
  decodeRelPath,
  isNamedInFull,
  jsonlPath,
  listSnapshotFiles,
  listVaultDirs,
  vaultDir,
} from "./snapshot-paths";
import { findVaultRoot } from "./study-root";

const SNAPSHOT_INTERVAL_MS = 5 * 60 * 1000;
/** For each of them the interval is once as long: a canvas with pictures would fill the disk. */
const MB = 1024 * 1024;
const SNAPSHOT_RETENTION_DAYS = 7;

/** By snapshot file, so that none is added to a file while it is pruned. Reading needs no turn. */
const queues = new SerialQueues();

/** Of each snapshot file the latest one, which spares reading the file at every save. */
const lastSnapshotAt = new Map<string, string>();
const lastSnapshotHash = new Map<string, string>();

/**
 * Offers a note for recovery that has just been written. When its last snapshot is five minutes old, and
 * that for each MB, the new text is kept, and before it the one that it replaces: that may be an old text
 * of which there is no snapshot, spoilt by this very write. Never fails, and nobody has to wait for it.
 */
export function notifyWrite(
  studyRoot: string,
  relativePath: string,
  content: string,
  replaced = "",
): void {
  if (studyRoot === "" || relativePath === "") return;
  const interval = SNAPSHOT_INTERVAL_MS * Math.max(1, Math.ceil(content.length / MB));
  const texts = replaced.trim() === "" ? [content] : [replaced, content];
  addSnapshots(studyRoot, relativePath, texts, interval).catch((error) => {
    console.error(`[snapshots] no snapshot of "${relativePath}"`, error);
  });
}

/**
 * Keeps a note's text, unless the last snapshot has the same. Resolves with the time of the last
 * snapshot, which is its name.
 */
export function takeSnapshot(
  studyRoot: string,
  relativePath: string,
  content: string,
): Promise<string> {
  return addSnapshots(studyRoot, relativePath, [content], 0);
}

/** Keeps texts of a note, the oldest first, unless its last snapshot is younger than the interval. */
function addSnapshots(
  studyRoot: string,
  relativePath: string,
  texts: string[],
  leastIntervalMs: number,
): Promise<string> {
  const file = jsonlPath(studyRoot, relativePath);
  return queues.run(file, async () => {
    const now = Date.now();
    await recallLast(file);
    const age = now - Date.parse(lastSnapshotAt.get(file) ?? "");
    // A time to come is that of a clock since put right, and must not hold back new snapshots.
    const isDue = !(age >= 0 && age < leastIntervalMs);
    for (const [i, content] of isDue ? texts.entries() : []) {
      const hash = `sha256:${createHash("sha256").update(content).digest("hex")}`;
      if (hash === lastSnapshotHash.get(file)) continue;
      // Each has a time of its own, and none lies ahead.
      const ts = new Date(now - (texts.length - 1 - i)).toISOString();
      const entry: SnapshotEntry = { ts, hash, content };
      if (!isNamedInFull(relativePath)) entry.relativePath = relativePath;
      await makeFolder(dirname(file));
      await appendLine(file, JSON.stringify(entry));
      remember(file, entry);
      pruneFile(file).catch(() => {}); // its turn comes again every half hour
    }
    return lastSnapshotAt.get(file) ?? "";
  });
}

/** Reads the end of every snapshot file, so that the first save of a note needn't. */
export async function hydrateCaches(): Promise<void> {
  for (const folder of await listVaultDirs()) {
    for (const file of await listSnapshotFiles(folder).catch(() => [])) {
      await queues.run(file, () => recallLast(file)).catch(() => {});
    }
  }
}

/** Removes the snapshots that are older than a week, of all notes. */
export async function pruneAll(): Promise<void> {
  for (const folder of await listVaultDirs()) {
    const files = await listSnapshotFiles(folder).catch(() => []);
    await fanOut(files, (file) => pruneFile(file).catch(() => {}));
  }
}

/** The same for one note. Its file may be large: no more than a line of it is in memory. */
export function pruneFile(file: string): Promise<void> {
  return queues.run(file, async () => {
    const oldest = Date.now() - SNAPSHOT_RETENTION_DAYS * 24 * 60 * 60 * 1000;
    const isRecent = (ts: string) => Date.parse(ts) >= oldest;

    let recent = 0;
    let outdated = 0;
    for await (const line of readLines(file)) {
      const ts = readTs(line);
      if (ts === null) continue;
      if (isRecent(ts)) recent += 1;
      else outdated += 1;
    }
    if (outdated === 0) return;

    lastSnapshotAt.delete(file);
    lastSnapshotHash.delete(file);
    if (recent === 0) {
      await rm(file, { force: true });
      return;
    }
    await atomicWriteFile(file, filterLines(file, isRecent));
    await recallLast(file);
  });
}

/**
 * Takes the snapshots of a note along that has another path now, or those of all notes in a folder. Of a
 * path so long that the name of its snapshot file can't tell it they stay under the old one. Never fails.
 */
export async function followMovedNotes(from: string, to: string): Promise<void> {
  try {
    const [oldRoot, newRoot] = await Promise.all([findVaultRoot(from), findVaultRoot(to)]);
    for (const file of await listSnapshotFiles(vaultDir(oldRoot))) {
      if (basename(file).length >= LONGEST_FILE_NAME) continue;
      const way = relativePath(from, join(oldRoot, decodeRelPath(basename(file))));
      if (way === null) continue;
      const newPath = relative(newRoot, join(to, way)).replaceAll(sep, "/");
      if (!isNamedInFull(newPath)) continue;
      await moveFile(file, jsonlPath(newRoot, newPath), {
        vaultRoot: newRoot,
        relativePath: newPath,
      });
    }
  } catch (error) {
    console.error(`[snapshots] those of "${from}" stay under its old name`, error);
  }
}

/** The same for a study whose folder has another name now. */
export async function followRenamedStudy(from: string, to: string): Promise<void> {
  for (const file of await listSnapshotFiles(vaultDir(from)).catch(() => [])) {
    await moveFile(file, join(vaultDir(to), basename(file)), { vaultRoot: to }).catch(() => {});
  }
}

/**
 * Unless there are snapshots in the new place already, which may be another note's. The offer of last words
 * names its snapshot by the note's place, and follows.
 */
function moveFile(from: string, to: string, place: Partial<LastWords>): Promise<void> {
  return queues.run(from, async () => {
    if (await isTaken(to, from)) return;
    await makeFolder(dirname(to));
    await rename(from, to);
    for (const file of [from, to]) {
      lastSnapshotAt.delete(file);
      lastSnapshotHash.delete(file);
    }
    await changeKeptWords((list) =>
      list.map((words) =>
        jsonlPath(words.vaultRoot, words.relativePath) === from ? { ...words, ...place } : words,
      ),
    );
  });
}

/** Resolves when no snapshot is waiting to be written. */
export function snapshotsSettled(): Promise<void> {
  return queues.settled();
}

async function* filterLines(
  file: string,
  isKept: (ts: string) => boolean,
): AsyncGenerator<string | Uint8Array> {
  for await (const line of readLines(file)) {
    const ts = readTs(line);
    if (ts === null || !isKept(ts)) continue;
    yield line;
    yield "\n";
  }
}

async function recallLast(file: string): Promise<void> {
  if (lastSnapshotHash.has(file)) return;
  const entry = await readLastEntry(file);
  if (entry) remember(file, entry);
}

function remember(file: string, { ts, hash }: SnapshotEntry): void {
  lastSnapshotAt.set(file, ts);
  lastSnapshotHash.set(file, hash);
}
