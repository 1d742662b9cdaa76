import { isProgramQuitting } from "./quitting";

/** Half of the threads in which Node.js reads and writes files: the others are left to what is urgent. */
const USUALLY_AT_ONCE = 2;
/** More than these make nothing faster, on a busy machine either. */
const MOST_AT_ONCE = 8;
/** A network's disk may take 20 ms, a cloud a second and more. */
const QUICK_MS = 100;
/** So many quick reads in a row tell that the notes lie here. */
const TRUSTED_AFTER = 50;

/** The reads of one study. Its disk may never answer, and those of others go on all the same. */
interface Line {
  waiting: (() => void)[];
  running: number;
  quickInARow: number;
}

/** By the study's folder. */
const lines = new Map<string, Line>();
let runningInAll = 0;

/**
 * Runs one of many reads in a study, behind whatever is urgent. A cloud's folder fetches each file when it is
 * read, for seconds: with all threads busy, what the person writes would wait until the last file has arrived.
 * Call it outside of the notes' turns, as those that run may be waiting for one.
 */
export async function readInBackground<Result>(
  studyRoot: string,
  read: () => Promise<Result>,
): Promise<Result> {
  const line = lines.get(studyRoot) ?? { waiting: [], running: 0, quickInARow: 0 };
  lines.set(studyRoot, line);
  await new Promise<void>((resolve) => {
    line.waiting.push(resolve);
    letOn(line);
  });
  const begun = performance.now();
  try {
    if (isProgramQuitting()) throw new Error("Quillmarsh is closing.");
    return await read();
  } finally {
    line.quickInARow = performance.now() - begun < QUICK_MS ? line.quickInARow + 1 : 0;
    line.running--;
    runningInAll--;
    for (const other of lines.values()) letOn(other);
  }
}

function letOn(line: Line): void {
  while (line.waiting.length > 0 && hasPlace(line)) {
    line.running++;
    runningInAll++;
    line.waiting.shift()?.();
  }
}

function hasPlace({ running, quickInARow }: Line): boolean {
  if (quickInARow >= TRUSTED_AFTER) return running < MOST_AT_ONCE;
  // Beside another study's reads it has one place, which leaves a thread free.
  return runningInAll < USUALLY_AT_ONCE || (running === 0 && runningInAll === USUALLY_AT_ONCE);
}
