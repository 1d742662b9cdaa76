import { lstat, lstatSync, readFile, readFileSync, type Stats } from "node:fs";
import { promisify } from "node:util";

/** Take half the time of their namesakes in "node:fs/promises", which counts with thousands of notes. */
const readInPool = promisify(readFile);
const lookInPool = promisify(lstat);

/** How long nothing else is done. */
const SLICE_MS = 8;
/** A file in the disk's cache takes some 0.02 ms. */
const USUAL_MS = 1;
/** How much longer than usual the files may take before asking for them here is given up. */
const MOST_DELAY_MS = 50;
/** Windows keeps shorter ones beside their names, and counts no blocks for them. */
const LEAST_PLACED_BYTES = process.platform === "win32" ? 512 : 1;

/** Gives the text of a file. */
export type Reader = (path: string) => Promise<string>;

/** Makes a function that reads many small files. */
export function makeQuickReader(): Reader {
  return makeQuick(
    (path) => (mustBeFetched(lstatSync(path)) ? null : readFileSync(path, "utf8")),
    (path) => readInPool(path, "utf8"),
  );
}

/** Makes a function that tells what many entries of the disk are. It follows no links. */
export function makeQuickLook(): (path: string) => Promise<Stats> {
  return makeQuick(
    (path) => lstatSync(path),
    (path) => lookInPool(path),
  );
}

/** Whether a cloud's folder has only the name of a file so far: reading it waits for the rest. */
function mustBeFetched({ blocks, size }: Stats): boolean {
  return blocks === 0 && size >= LEAST_PLACED_BYTES;
}

let sliceEnd = 0;
/** One for all who ask the disk: with a pause each, their slices would follow each other at once. */
let pause: Promise<void> | null = null;

async function takePause(): Promise<void> {
  await new Promise((resolve) => setImmediate(resolve));
  sliceEnd = performance.now() + SLICE_MS;
  pause = null;
}

/**
 * Asking Node's pool of threads takes several times as long as reading a note, so it is done on the
 * spot, a few milliseconds at a time. Where the disk keeps everybody waiting, as over a network, the
 * pool does the rest, and also what `askHere` answers `null` to.
 */
function makeQuick<Result>(
  askHere: (path: string) => Result | null,
  askPool: (path: string) => Promise<Result>,
): (path: string) => Promise<Result> {
  let delayMs = 0;
  return async (path) => {
    while (performance.now() > sliceEnd) {
      pause ??= takePause();
      await pause;
    }
    if (delayMs > MOST_DELAY_MS) return askPool(path);
    const begun = performance.now();
    try {
      const answer = askHere(path);
      if (answer !== null) return answer;
    } finally {
      delayMs = Math.max(0, delayMs + performance.now() - begun - USUAL_MS);
    }
    return askPool(path);
  };
}
