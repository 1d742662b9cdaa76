import { rm } from "node:fs/promises";
import { SerialQueue } from "../../shared/serial-queue";
import { forgetRecord, readRecord, writeRecord } from "../frame/records";

const RECORD = "transcription-files.json";

/*
 * The files that jobs make beside recordings and in the system's temporary folder. They are written down
 * while they are there: an hour of sound takes 115 MB, which a killed program would leave behind.
 */
const files = new Set<string>();
const writes = new SerialQueue();

/** To be called only once the files are the job's own, or as good as that. */
export function rememberFiles(paths: readonly string[]): Promise<void> {
  for (const path of paths) files.add(path);
  return writeDown();
}

export async function removeFiles(paths: readonly string[]): Promise<void> {
  await Promise.all(paths.map((path) => rm(path, { force: true }).catch(() => {})));
  for (const path of paths) files.delete(path);
  await writeDown();
}

/** Removes what an earlier start has left. */
export async function removeLeftFiles(): Promise<void> {
  const paths = await writes.run(() => readRecord(RECORD));
  if (!Array.isArray(paths)) return;
  await removeFiles(paths.filter((path) => typeof path === "string" && !files.has(path)));
}

function writeDown(): Promise<void> {
  return writes
    .run(() => (files.size > 0 ? writeRecord(RECORD, Array.from(files)) : forgetRecord(RECORD)))
    .catch((error) => console.error("[transcription] the files of jobs aren't listed", error));
}
