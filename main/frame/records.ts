import { readdirSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { atomicWriteJson } from "./atomic-write";
import { appFolders } from "./folders";

// What a run notes down for the next start, should it be killed before it has done something to the end. Each
// record is a file in the user-data folder, and is called by its way from there.

export function writeRecord(name: string, value: unknown): Promise<void> {
  return atomicWriteJson(recordPath(name), value);
}

/** `null` where there is none, as nearly always, and where it can't be understood. */
export async function readRecord(name: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(recordPath(name), "utf8"));
  } catch {
    return null;
  }
}

export async function forgetRecord(name: string): Promise<void> {
  await rm(recordPath(name), { force: true });
}

/** The records in a folder, the oldest first if their names begin with the time. */
export function listRecords(folder: string): string[] {
  try {
    const names = readdirSync(recordPath(folder)).filter((name) => name.endsWith(".json"));
    return names.sort().map((name) => `${folder}/${name}`);
  } catch {
    return []; // as nearly always
  }
}

export function recordPath(name: string): string {
  return join(appFolders().userData, name);
}
