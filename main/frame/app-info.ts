/*
 * Answers the window's questions about the program: its version and surroundings, its changelog,
 * and the version whose changes were last seen. That last one is kept as plain text in a small
 * file in the user data folder; the changelog is read from the resources. Reads that fail give an
 * empty text or `null`, while a failed write reaches the caller.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import packageFile from "../../package.json";
import type { AppInfo } from "../../shared/app";
import { desktop } from "../host/types";
import { appFolders } from "./folders";
import { createIpcHandler } from "./ipc";
import { makeFolder } from "./make-folder";

const LAST_SEEN_FILE = "last-seen-version";

export function registerAppInfoHandlers(): void {
  createIpcHandler("app:get-info", getInfo);
  createIpcHandler("app:get-changelog", getChangelog);
  createIpcHandler("app:get-last-seen-version", getLastSeenVersion);
  createIpcHandler("app:set-last-seen-version", (_sender, version) => setLastSeenVersion(version));
}

export async function getInfo(): Promise<AppInfo> {
  return {
    version: packageFile.version,
    platform: process.platform,
    arch: process.arch,
    shellVersion: "", // the window needs no shell beside the browser
    browserEngineVersion: await desktop().browserEngineVersion(),
    scriptEngineVersion: process.versions.node,
  };
}

/** What changed from version to version; empty when that can't be read. */
export function getChangelog(): Promise<string> {
  return readFile(join(appFolders().resources, "CHANGELOG.md"), "utf8").catch(() => "");
}

/** The version whose changes the person has seen; `null` before the first. */
export async function getLastSeenVersion(): Promise<string | null> {
  const text = await readFile(lastSeenPath(), "utf8").catch(() => "");
  // Trimming comes before the test for emptiness, so " \r\n " gives `null` and "1.9.7\n" gives
  // "1.9.7".
  return text.trim() || null;
}

export async function setLastSeenVersion(version: string): Promise<void> {
  // `writeFile` creates a file but not its folder, so the folder must come first.
  await makeFolder(appFolders().userData);
  await writeFile(lastSeenPath(), version);
}

function lastSeenPath(): string {
  return join(appFolders().userData, LAST_SEEN_FILE);
}
