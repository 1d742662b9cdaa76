import { createHash } from "node:crypto";
import { readdir } from "node:fs/promises";
import { join, resolve, sep } from "node:path";
import { LONGEST_FILE_NAME } from "../frame/atomic-write";
import { appFolders } from "../frame/folders";
import { WORKSPACE_DIR } from "./study-root";

const SNAPSHOT_ROOT_DIRNAME = "snapshots";
const SNAPSHOT_EXT = ".jsonl";

/** Holds a folder for each study. It belongs to the person, so snapshots stay on this machine. */
function snapshotRootDir(): string {
  return join(appFolders().userData, WORKSPACE_DIR, SNAPSHOT_ROOT_DIRNAME);
}

/** The folder with the snapshots of a study. */
export function vaultDir(studyRoot: string): string {
  return join(snapshotRootDir(), vaultHash(studyRoot));
}

/** The file with the snapshots of a note. */
export function jsonlPath(studyRoot: string, relativePath: string): string {
  const name = encodeRelPath(relativePath);
  const suffix = isNamedInFull(relativePath) ? "" : `~${shortHash(name)}`;
  const room = LONGEST_FILE_NAME - suffix.length - SNAPSHOT_EXT.length;
  return join(vaultDir(studyRoot), name.slice(0, room) + suffix + SNAPSHOT_EXT);
}

/**
 * Whether the name of the snapshot file has room for the note's whole path. A Hebrew, Greek or
 * Cyrillic letter takes six characters of it.
 */
export function isNamedInFull(relativePath: string): boolean {
  return encodeRelPath(relativePath).length + SNAPSHOT_EXT.length <= LONGEST_FILE_NAME;
}

/** The note's path as a snapshot file's name tells it; fails when that is no such name. */
export function decodeRelPath(name: string): string {
  return decodeURIComponent(name.slice(0, -SNAPSHOT_EXT.length));
}

/** The snapshot files in a study's folder; none when there is no such folder. */
export async function listSnapshotFiles(folder: string): Promise<string[]> {
  const names = await readdirIfThere(folder);
  return names.filter((name) => name.endsWith(SNAPSHOT_EXT)).map((name) => join(folder, name));
}

/** The folders of all studies that have snapshots. */
export async function listVaultDirs(): Promise<string[]> {
  const root = snapshotRootDir();
  return (await readdirIfThere(root)).map((name) => join(root, name));
}

async function readdirIfThere(folder: string): Promise<string[]> {
  return readdir(folder).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return [];
    throw error;
  });
}

function encodeRelPath(relativePath: string): string {
  return encodeURIComponent(relativePath.replaceAll(sep, "/"));
}

function vaultHash(studyRoot: string): string {
  return shortHash(resolve(studyRoot));
}

function shortHash(text: string): string {
  return createHash("sha256").update(text).digest("hex").slice(0, 16);
}
