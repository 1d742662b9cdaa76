import { readFile, readFileSync } from "node:fs";
import { promisify } from "node:util";

/** Takes half the time of its namesake in "node:fs/promises", which counts with thousands of notes. */
const readInPool = promisify(readFile);

/** How long nothing else is done. */
const SLICE_MS = 8;
/** A file in the disk's cache takes some 0.02 ms. */
const USUAL_MS = 1;
/** How much longer than usual the files may take before reading them here is given up. */
const MOST_DELAY_MS = 50;

/** Gives the text of a file. */
export type Reader = (path: string) => Promise<string>;

/**
 * Makes a function that reads many small files. Asking Node's pool of threads takes several times as long
 * as reading a note, so they are read on the spot, a few milliseconds at a time. Where the disk keeps
 * everybody waiting, as over a network, the pool reads the rest.
 */
export function makeQuickReader(): Reader {
  let delayMs = 0;
  let sliceEnd = 0;
  /** One for all who are reading: with a pause each, their slices would follow each other at once. */
  let pause: Promise<void> | null = null;
  async function takePause(): Promise<void> {
    await new Promise((resolve) => setImmediate(resolve));
    sliceEnd = performance.now() + SLICE_MS;
    pause = null;
  }

  return async (path) => {
    while (performance.now() > sliceEnd) {
      pause ??= takePause();
      await pause;
    }
    if (delayMs > MOST_DELAY_MS) return readInPool(path, "utf8");
    const begun = performance.now();
    try {
      return readFileSync(path, "utf8");
    } finally {
      delayMs = Math.max(0, delayMs + performance.now() - begun - USUAL_MS);
    }
  };
}
