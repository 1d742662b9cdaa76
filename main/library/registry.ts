import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { InstalledPack } from "../../shared/library";
import { isRecord } from "../../shared/settings";
import { appFolders } from "../frame/folders";

const LIBRARY_FORMAT_VERSION = 1;

/** The record of the installed packs by their ids, the earliest install first. */
export interface PackRegistry {
  version: typeof LIBRARY_FORMAT_VERSION;
  packs: Record<string, InstalledPack>;
}

/** The folder that holds the registry and, in a folder for each kind, the packs. */
export function resourcesRoot(): string {
  return join(appFolders().userData, "resources");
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
