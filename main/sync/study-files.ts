import { randomUUID } from "node:crypto";
import { access, stat } from "node:fs/promises";
import { join } from "node:path";
import type { SyncStudyConfig } from "../../shared/sync";
import { atomicWriteFile, atomicWriteJson } from "../frame/atomic-write";
import { WORKSPACE_DIR } from "../recovery/study-root";
import { readHiddenFile } from "../study/hidden-folder";
import { isNotePath } from "./note-paths";
import type { SyncState } from "./sync-state";

const SYNC_CONFIG_FILE = "sync-config.json";
const SYNC_STATE_FILE = "sync-state.json";
const DAMAGED = Symbol("damaged");

/** The remote study that a state tells of. Of any other one it knows nothing. */
export interface SyncLink {
  apiBaseUrl: string;
  studyId: string;
}

/** A study's folder as it is known again: by its path or, once it was renamed, by what its disk says of it. */
export interface StudyFolder {
  path: string;
  inode: number;
  createdAt: number;
}

export async function describeFolder(path: string): Promise<StudyFolder> {
  const { ino, birthtimeMs } = await stat(path);
  return { path, inode: ino, createdAt: birthtimeMs };
}

function configPath(studyRoot: string): string {
  return join(studyRoot, WORKSPACE_DIR, SYNC_CONFIG_FILE);
}

function statePath(studyRoot: string): string {
  return join(studyRoot, WORKSPACE_DIR, SYNC_STATE_FILE);
}

export function defaultStudyConfig(): SyncStudyConfig {
  return {
    enabled: false,
    studyId: null,
    syncServerUrl: null,
    apiBaseUrl: null,
    deviceId: randomUUID(),
    lastPullCursor: null,
  };
}

/** A study's settings say nothing any more, as after a power cut. */
export class DamagedConfigError extends Error {
  constructor() {
    super("The study's sync settings are damaged. Switch sync on again with the study's id.");
  }
}

/** `null` for a study that has never synced. Fails when the file can't be read, or isn't JSON. */
export async function readConfig(studyRoot: string): Promise<SyncStudyConfig | null> {
  const stored = await readJsonFile(configPath(studyRoot)).catch((error) => {
    throw error instanceof SyntaxError ? new DamagedConfigError() : error;
  });
  if (!isRecord(stored)) return null;
  const defaults = defaultStudyConfig();
  const config = { ...defaults, ...stored };
  const isNamed = typeof config.deviceId === "string" && config.deviceId !== "";
  return isNamed ? config : { ...config, deviceId: defaults.deviceId };
}

export async function getOrCreateConfig(studyRoot: string): Promise<SyncStudyConfig> {
  const config = await readConfig(studyRoot);
  if (config) return config;
  const created = defaultStudyConfig();
  await writeConfig(studyRoot, created);
  return created;
}

export function writeConfig(studyRoot: string, config: SyncStudyConfig): Promise<void> {
  return atomicWriteJson(configPath(studyRoot), config);
}

/**
 * Fails when the study has been moved, or its disk unplugged. Its settings tell: they are there as long
 * as it syncs, while its empty folder may well have been made anew.
 */
export async function assertStudyIsThere(studyRoot: string): Promise<void> {
  await access(configPath(studyRoot)).catch((cause) => {
    throw new Error("The study's folder isn't there any more.", { cause });
  });
}

/** A copy whose study is still there doesn't sync: who begins another one with it deletes notes in it. */
export class CopiedStudyError extends Error {
  constructor(original: string) {
    super(
      `This study is a copy of “${original}”. To begin another study with it, delete its file “${configPath("")}”. To have it sync in place of the first one, move that one away and open the copy again.`,
    );
  }
}

/**
 * Empty when there is none, and when it tells of another remote study than `link` or of another folder: what a
 * copy of a study lacks was not deleted in the study. `null` when it is damaged. Fails with a `CopiedStudyError`
 * as long as that other folder is still there and linked to the same.
 */
export async function readState(folder: StudyFolder, link: SyncLink): Promise<SyncState | null> {
  const stored = await readJsonFile(statePath(folder.path)).catch((error) => {
    if (error instanceof SyntaxError) return DAMAGED;
    throw error;
  });
  if (stored === DAMAGED) return null;
  const isLinked =
    isRecord(stored) &&
    stored.version === 1 &&
    stored.apiBaseUrl === link.apiBaseUrl &&
    stored.studyId === link.studyId;
  const isKnown = isLinked && isSameFolder(stored.folder, folder);
  if (isLinked && !isKnown) await assertHasGone(stored.folder as StudyFolder, folder, link);
  return {
    version: 1,
    files: pickNotes(isKnown && stored.files, isRecord) as SyncState["files"],
    sent: pickNotes(
      isKnown && stored.sent,
      (hash) => hash === null || typeof hash === "string",
    ) as SyncState["sent"],
    hasLostNotes: isKnown && stored.hasLostNotes === true,
  };
}

/** Hands back a function that writes the state, unless it says what it said the last time. */
export function openStateFile(
  folder: StudyFolder,
  { apiBaseUrl, studyId }: SyncLink,
): (state: SyncState) => Promise<void> {
  let lastText = "";
  return async (state) => {
    const text = JSON.stringify({ ...state, apiBaseUrl, studyId, folder }, null, 2);
    if (text === lastText) return;
    await assertStudyIsThere(folder.path);
    await atomicWriteFile(statePath(folder.path), text);
    lastText = text;
  };
}

/** Earlier versions have not written down which folder it was. */
function isSameFolder(stored: unknown, { path, inode, createdAt }: StudyFolder): boolean {
  if (!isRecord(stored)) return true;
  return stored.path === path || (stored.inode === inode && stored.createdAt === createdAt);
}

async function assertHasGone({ path }: StudyFolder, copy: StudyFolder, link: SyncLink) {
  const original = await describeFolder(path).catch(() => null);
  if (!original || isSameFolder(original, copy)) return; // a link may lead here from where the study was
  const config = await readConfig(path).catch(() => null);
  if (config?.studyId !== link.studyId || config.apiBaseUrl !== link.apiBaseUrl) return;
  throw new CopiedStudyError(path);
}

async function readJsonFile(path: string): Promise<unknown> {
  return JSON.parse((await readHiddenFile(path)) ?? "null");
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function pickNotes(value: unknown, isWanted: (entry: unknown) => boolean): object {
  const entries = isRecord(value) ? Object.entries(value) : [];
  return Object.fromEntries(entries.filter(([path, entry]) => isNotePath(path) && isWanted(entry)));
}
