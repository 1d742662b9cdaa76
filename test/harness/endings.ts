import { afterAll, onTestFinished, TestRunner } from "vitest";

const endings: (() => unknown)[] = [];

if (process.env.VITEST) afterAll(endEverything);

/** What a test starts ends with it, or with all tests of the file. */
export type Lifetime = "test" | "file";

/**
 * Runs `end` when the running test is over, passed or failed. What is started outside a test, as in
 * `beforeAll`, ends with the file.
 */
export function endAfterwards(end: () => unknown, lifetime: Lifetime = "test"): void {
  if (lifetime === "test" && process.env.VITEST && TestRunner.getCurrentTest()) {
    onTestFinished(async () => {
      await end();
    });
  } else {
    endAtLast(end);
  }
}

/** Runs `end` when all tests of the file are over. A script calls `endEverything` for that. */
export function endAtLast(end: () => unknown): void {
  endings.push(end);
}

/** The latest first, as it may stand on earlier ones. One that fails keeps none from ending. */
export async function endEverything(): Promise<void> {
  const end = endings.pop();
  if (!end) return;
  try {
    await end();
  } finally {
    await endEverything();
  }
}
