import { isProgramQuitting } from "./quitting";

/** Half of the threads in which Node.js reads and writes files: the others are left to what is urgent. */
const USUALLY_AT_ONCE = 2;
/** More than these make nothing faster, on a busy machine either. */
const MOST_AT_ONCE = 8;
/** A network's disk may take 20 ms, a cloud a second and more. */
const QUICK_MS = 100;
/** So many quick reads in a row tell that the notes lie here. */
const TRUSTED_AFTER = 50;

const waiting: (() => void)[] = [];
let running = 0;
let quickInARow = 0;

/**
 * Runs one of many reads, behind whatever is urgent. A cloud's folder fetches each file when it is read, for
 * seconds: with all threads busy, what the person writes would wait until the last file has arrived. Call it
 * outside of the notes' turns, as those that run may be waiting for one.
 */
export async function readInBackground<Result>(read: () => Promise<Result>): Promise<Result> {
  if (running < countPlaces()) running++;
  else await new Promise<void>((resolve) => waiting.push(resolve));
  const begun = performance.now();
  try {
    if (isProgramQuitting()) throw new Error("Quillmarsh is closing.");
    return await read();
  } finally {
    quickInARow = performance.now() - begun < QUICK_MS ? quickInARow + 1 : 0;
    running--;
    while (running < countPlaces() && waiting.length > 0) {
      running++;
      waiting.shift()?.();
    }
  }
}

function countPlaces(): number {
  return quickInARow < TRUSTED_AFTER ? USUALLY_AT_ONCE : MOST_AT_ONCE;
}
