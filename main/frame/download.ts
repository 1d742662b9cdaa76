import { createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { rename, rm, stat } from "node:fs/promises";
import { dirname } from "node:path";
import { type Duplex, PassThrough } from "node:stream";
import { pipeline } from "node:stream/promises";
import { retryWhileHeld } from "./atomic-write";
import { makeFolder } from "./make-folder";

/** Ends the name of a file that is still arriving. */
export const PARTIAL_ENDING = ".downloading";

interface Download {
  /** What arrives, piece by piece. */
  source: AsyncIterable<Uint8Array>;
  /** Changes the pieces on their way to the disk, as unpacking does. */
  unpack?: Duplex;
  target: string;
  /** Ends it, where the source doesn't end by itself. */
  signal?: AbortSignal;
  /** The most that may come to lie on the disk: a small file may unpack to a huge one. */
  maxBytes?: number;
  /** Hears how much has arrived, with each piece. */
  onProgress?: (receivedBytes: number) => void;
  /** Judges what has arrived. When it fails, nothing of it stays. */
  check?: (arrived: Arrived) => void | Promise<void>;
}

interface Arrived {
  receivedBytes: number;
  /** Of the bytes as they arrived, in lower-case hexadecimal digits. */
  sha256: string;
  /** Where it lies until it has been judged. */
  path: string;
}

/**
 * Brings a file of any size to its place and returns the size it has there. Until all of it has
 * arrived it lies beside the target under a name of its own; whatever goes wrong, that file goes.
 */
export async function downloadFile(download: Download): Promise<number> {
  const { source, unpack = new PassThrough(), target, signal, onProgress, check } = download;
  const { maxBytes = Number.POSITIVE_INFINITY } = download;
  const partial = target + PARTIAL_ENDING;
  const hash = createHash("sha256");
  let receivedBytes = 0;
  async function* follow(pieces: AsyncIterable<Uint8Array>) {
    for await (const piece of pieces) {
      hash.update(piece);
      receivedBytes += piece.length;
      onProgress?.(receivedBytes);
      yield piece;
    }
  }
  async function* limit(pieces: AsyncIterable<Uint8Array>) {
    let writtenBytes = 0;
    for await (const piece of pieces) {
      writtenBytes += piece.length;
      if (writtenBytes > maxBytes) throw new Error("Download failed.");
      yield piece;
    }
  }

  await makeFolder(dirname(target));
  try {
    await pipeline(follow(source), unpack, limit, createWriteStream(partial), { signal });
    await check?.({ receivedBytes, sha256: hash.digest("hex"), path: partial });
    signal?.throwIfAborted();
    await retryWhileHeld(() => rename(partial, target));
  } catch (error) {
    await rm(partial, { force: true }).catch(() => {}); // the first failure is the one to report
    throw error;
  }
  return (await stat(target)).size;
}
