import { lstat, readdir, readFile, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { basename } from "../../shared/paths";
import { SerialQueue } from "../../shared/serial-queue";
import { isRecord } from "../../shared/settings";
import type { RecentStudy } from "../../shared/study";
import { atomicWriteJson } from "../frame/atomic-write";
import { fanOut } from "../frame/fan-out";
import { lookBriefly } from "../frame/first-look";
import { appFolders } from "../frame/folders";
import { followRenamedStudy } from "../recovery/snapshots";

const RECENTS_FILE = "recents.json";
const MAX_RECENTS = 20;

/** What stays with a folder when it is renamed: its numbers in the file system. */
type Identity = Required<Pick<RecentStudy, "inode" | "dev">>;

/**
 * One that was removed from the list while it couldn't be found is only kept here: it may have been
 * moved, and be opened in its new place later.
 */
type StoredStudy = RecentStudy & { isRemoved?: true };

/** Reading follows renamed folders and writes that down, so each read and write is one step here. */
const queue = new SerialQueue();

/** The studies opened last, in the window's order. */
export function readRecents(): Promise<RecentStudy[]> {
  return queue.run(async () => {
    const stored = await readFromDisk();
    const { recents, changed } = await reconcile(stored);
    if (changed) await writeToDisk(recents).catch(() => {}); // the next read finds out again
    return recents.filter(({ isRemoved }) => !isRemoved);
  });
}

export async function writeRecents(value: unknown): Promise<void> {
  if (!Array.isArray(value)) throw new Error("invalid recents payload");
  await queue.run(async () => {
    const recents = await hydrateIdentities(value.filter(isRecentStudy));
    const removed = (await readFromDisk())
      .filter(({ missing, path }) => missing && !recents.some((study) => study.path === path))
      .map((study) => ({ ...study, isRemoved: true as const }));
    await writeToDisk([...recents, ...removed]);
  });
}

/** Resolves when no list is waiting to be written. */
export function recentsSettled(): Promise<void> {
  return queue.settled();
}

/** An empty list where there is no file, or none that can be understood. */
async function readFromDisk(): Promise<StoredStudy[]> {
  try {
    const stored: unknown = JSON.parse(await readFile(recentsPath(), "utf-8"));
    return Array.isArray(stored) ? stored.filter(isRecentStudy).slice(0, MAX_RECENTS) : [];
  } catch {
    return [];
  }
}

function writeToDisk(recents: StoredStudy[]): Promise<void> {
  return atomicWriteJson(recentsPath(), recents.slice(0, MAX_RECENTS));
}

/** Follows the folders that were renamed, and marks those that are gone. */
async function reconcile(
  stored: StoredStudy[],
): Promise<{ recents: StoredStudy[]; changed: boolean }> {
  const current = await fanOut(stored, (study) => reconcileOne(study, stored));
  const recents = current.flatMap((study) => {
    // A study that was opened in its new place already is not listed twice.
    const [first, moved] = current.filter(({ path }) => path === study.path);
    if (first !== study) return [];
    return moved?.formerPath ? { ...study, formerPath: moved.formerPath } : study;
  });
  const changed = recents.length < stored.length || recents.some((study, i) => study !== stored[i]);
  return { recents, changed };
}

/** The very same record where nothing has changed. */
async function reconcileOne(study: StoredStudy, listed: StoredStudy[]): Promise<StoredStudy> {
  const { missing, ...known } = study;
  const identity = await statIdentity(study.path, study.dev);
  if (identity === undefined) return study;
  if (identity) {
    const name = basename(study.path);
    const isCurrent = isSameFolder(study, identity) && study.name === name && missing !== true;
    return isCurrent ? study : { ...known, name, ...identity };
  }
  const renamed = hasIdentity(study)
    ? (!study.isRemoved && (await findRenamedSibling(study))) || (await findMoved(study, listed))
    : null;
  if (renamed !== null) {
    await followRenamedStudy(study.path, renamed);
    return { ...known, name: basename(renamed), path: renamed, formerPath: study.path };
  }
  return missing === true ? study : { ...study, missing: true };
}

/** The folder with that identity beside the path where it used to be. */
async function findRenamedSibling(study: RecentStudy & Identity): Promise<string | null> {
  const parent = dirname(study.path);
  const siblings = (await readdir(parent).catch(() => [])).map((name) => join(parent, name));
  const identities = await fanOut(siblings, (sibling) => statIdentity(sibling));
  const found = siblings.find((_, i) => isSameFolder(study, identities[i]));
  if (found === undefined) return null;
  const [{ dev, birthtimeMs }, { dev: parentDev }] = await Promise.all([
    lstat(found),
    lstat(parent),
  ]);
  // Two sticks can have the same numbers, and where one was, another may be now. A disk gives those of a
  // deleted folder to a new one, and may not know when that was made.
  return dev === parentDev && birthtimeMs <= study.lastOpenedAt ? found : null;
}

/**
 * Where a study has been opened since its folder was moved within its disk. The folder's numbers alone
 * prove nothing: a disk gives those of a deleted folder to a new one, and two disks can have the same.
 */
async function findMoved(
  study: RecentStudy & Identity,
  listed: RecentStudy[],
): Promise<string | null> {
  const path = listed.find(
    (other) => other.path !== study.path && isSameFolder(study, other),
  )?.path;
  if (!path || !isSameFolder(study, await statIdentity(path, study.dev))) return null;
  const { birthtimeMs } = await stat(path);
  // Some disks don't know when a folder was made, and say 1970.
  const isOlder = birthtimeMs > 0 && birthtimeMs < study.lastOpenedAt;
  return isOlder && (await isDiskThere(study)) ? path : null;
}

/** Whether what is left of the way to a folder is on the disk that had it. */
async function isDiskThere({ path, dev }: RecentStudy & Identity): Promise<boolean> {
  let folder = path;
  while (folder !== dirname(folder)) {
    folder = dirname(folder);
    const identity = await statIdentity(folder);
    if (identity) return identity.dev === dev;
  }
  return false;
}

/** Adds the identities that the window doesn't know, to recognise the folders by later. */
function hydrateIdentities(recents: RecentStudy[]): Promise<RecentStudy[]> {
  return fanOut(recents, async (study) => {
    const identity = hasIdentity(study) ? null : await statIdentity(study.path);
    return identity ? { ...study, name: basename(study.path), ...identity } : study;
  });
}

/** `null` unless there is a folder at the path, `undefined` as long as its disk doesn't answer. */
async function statIdentity(path: string, dev?: number): Promise<Identity | null | undefined> {
  const stats = await lookBriefly(path, dev);
  if (stats === undefined) return undefined;
  return stats?.isDirectory() ? { inode: stats.ino, dev: stats.dev } : null;
}

function isSameFolder(a: Partial<Identity>, b: Partial<Identity> | null | undefined): boolean {
  return a.inode === b?.inode && a.dev === b?.dev;
}

function hasIdentity<Study extends RecentStudy>(study: Study): study is Study & Identity {
  return typeof study.inode === "number" && typeof study.dev === "number";
}

function isRecentStudy(value: unknown): value is RecentStudy {
  return (
    isRecord(value) &&
    typeof value.name === "string" &&
    typeof value.path === "string" &&
    value.path !== "" &&
    typeof value.lastOpenedAt === "number"
  );
}

function recentsPath(): string {
  return join(appFolders().userData, RECENTS_FILE);
}
