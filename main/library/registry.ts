import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import {
  type InstalledPack,
  LIBRARY_FORMAT_VERSION,
  type PackManifest,
} from "../../shared/library";
import { SerialQueue } from "../../shared/serial-queue";
import { isRecord } from "../../shared/settings";
import { atomicWriteJson } from "../frame/atomic-write";
import { appFolders } from "../frame/folders";

/** The record of the installed packs, the earliest install first. */
export interface PackRegistry {
  version: typeof LIBRARY_FORMAT_VERSION;
  /** By their ids. Notes have a record for each study, from the second on under a key of its own. */
  packs: Record<string, InstalledPack>;
}

/** The folder that holds the registry and, in a folder for each kind, the packs. */
export function resourcesRoot(): string {
  return join(appFolders().userData, "resources");
}

/** Where the content of a pack lies, whose id and kind have been tested. */
export function packFilePath({ id, kind }: Pick<PackManifest, "id" | "kind">): string {
  return join(resourcesRoot(), kind, `${id}.json`);
}

const turns = new SerialQueue();

/**
 * Runs what reads the registry and may write it: one step after another, as each would undo the
 * other's change.
 */
export function inRegistryTurn<Result>(
  step: (packs: InstalledPack[]) => Promise<Result>,
): Promise<Result> {
  return turns.run(() => step(Object.values(readRegistry().packs)));
}

/** An installed pack; notes as they lie in the study that is named. */
export function findInstalled(
  packs: readonly InstalledPack[],
  { id, studyRoot }: Pick<InstalledPack, "id" | "studyRoot">,
): InstalledPack | undefined {
  return packs.find((pack) => pack.id === id && pack.studyRoot === studyRoot);
}

export function registrySettled(): Promise<void> {
  return turns.settled();
}

/** Belongs into a turn of the registry. */
export function writeRegistry(packs: readonly InstalledPack[]): Promise<void> {
  const isFirst = ({ id }: InstalledPack, i: number) => packs.findIndex((p) => p.id === id) === i;
  // No id holds a blank.
  const keys = packs.map((pack, i) => (isFirst(pack, i) ? pack.id : `${pack.id} ${i}`));
  const registry: PackRegistry = {
    version: LIBRARY_FORMAT_VERSION,
    packs: Object.fromEntries(packs.map((pack, i) => [keys[i], pack])),
  };
  return atomicWriteJson(registryPath(), registry);
}

/** The registry; an empty one when it can't be read. */
export function readRegistry(): PackRegistry {
  try {
    return parseRegistryFile();
  } catch (error) {
    console.error("[library] the registry can't be read", error);
    return emptyRegistry();
  }
}

function registryPath(): string {
  return join(resourcesRoot(), "registry.json");
}

function emptyRegistry(): PackRegistry {
  return { version: LIBRARY_FORMAT_VERSION, packs: {} };
}

/**
 * Reads the registry's file: without one, or in a format that we don't know, no pack is installed.
 * Fails when the file can't be read or parsed. What it says about a pack is not tested.
 */
export function parseRegistryFile(): PackRegistry {
  if (!existsSync(registryPath())) return emptyRegistry();
  const stored: unknown = JSON.parse(readFileSync(registryPath(), "utf8"));
  return isRegistry(stored) ? stored : emptyRegistry();
}

function isRegistry(stored: unknown): stored is PackRegistry {
  return isRecord(stored) && stored.version === LIBRARY_FORMAT_VERSION && isRecord(stored.packs);
}
