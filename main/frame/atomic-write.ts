import { randomUUID } from "node:crypto";
import { rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { StringDecoder } from "node:string_decoder";
import { setTimeout as sleep } from "node:timers/promises";
import { makeFolder } from "./make-folder";

const HELD_FILE_TIMEOUT_MS = 1000;
const HELD_FILE_RETRY_MS = 25;

/** In bytes, on most file systems. */
export const LONGEST_FILE_NAME = 255;

/**
 * Replaces a file in one step: a reader meets the old content or the new, never a part of it.
 * Content that is too much for the memory comes in pieces.
 */
export async function atomicWriteFile(
  target: string,
  data: string | Uint8Array | AsyncIterable<string | Uint8Array>,
  options: { encoding?: BufferEncoding } = {},
): Promise<void> {
  await makeFolder(dirname(target));
  const temporary = temporaryPath(target);
  try {
    // Else a power cut could leave the new name and none of the content.
    await writeFile(temporary, data, { ...options, flush: true });
    await retryWhileHeld(() => rename(temporary, target));
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {}); // the first failure is the one to report
    throw error;
  }
}

/** Writes a record the way all state files are written: in one step, indented by two spaces. */
export function atomicWriteJson(target: string, data: unknown): Promise<void> {
  return atomicWriteFile(target, JSON.stringify(data, null, 2));
}

/** Beside the target, because a rename is one step only within one file system. */
function temporaryPath(target: string): string {
  const suffix = `.tmp.${process.pid}.${Date.now()}.${randomUUID()}`;
  return join(dirname(target), fitFileName(basename(target), suffix));
}

/**
 * How the name begins of the file that was to be replaced when the program was killed; `null` for a file
 * that is no such remainder.
 */
export function readTemporaryName(name: string): string | null {
  return /^(.*)\.tmp\.\d+\.\d+\.[\da-f-]{36}$/s.exec(name)?.[1] ?? null;
}

/** A name with its ending, cut before that to what a file system takes. */
export function fitFileName(name: string, ending: string): string {
  const room = Math.max(LONGEST_FILE_NAME - Buffer.byteLength(ending), 0);
  // Of a character that is cut apart the decoder gives nothing.
  return new StringDecoder("utf8").write(Buffer.from(name).subarray(0, room)) + ending;
}

/**
 * On Windows a virus scanner, a search index or a cloud service may hold a file for a moment, and nobody
 * else can open or replace it. There a step is tried again, for a second at the most.
 */
export async function retryWhileHeld<Result>(
  step: () => Promise<Result>,
  platform = process.platform,
): Promise<Result> {
  if (platform !== "win32") return step();
  const giveUpAt = Date.now() + HELD_FILE_TIMEOUT_MS;
  for (;;) {
    try {
      return await step();
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      const isHeld = code === "EPERM" || code === "EACCES" || code === "EBUSY";
      if (!isHeld || Date.now() >= giveUpAt) throw error;
    }
    await sleep(HELD_FILE_RETRY_MS);
  }
}
