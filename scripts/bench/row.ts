import { endAtLast } from "../../test/harness/endings";

/** One line of `npm run bench`. A file beside `index.ts` exports its own as `rows`. */
export interface BenchRow {
  /** The line's name; `npm run bench -- word` runs those that hold the word. */
  what: string;
  /**
   * What the figure should stay under, in the same unit. Where the browser's own drawing takes the most, that
   * is what it takes on a quiet machine, and a quarter more.
   */
  limit: number;
  /** "ms", "s", or "×" for a figure that is a ratio itself. */
  unit: string;
  measure(): Promise<number>;
}

/**
 * For rows that share one measurement, or one running program: the work is done once, until
 * `endEverything` has ended what it started.
 */
export function once<Result>(work: () => Promise<Result>): () => Promise<Result> {
  let result: Promise<Result> | undefined;
  return () => {
    if (!result) {
      endAtLast(() => {
        result = undefined;
      });
      result = work();
    }
    return result;
  };
}
