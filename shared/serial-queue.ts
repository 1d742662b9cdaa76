/** Runs steps one after another, in the order in which they were added. */
export class SerialQueue {
  #last: Promise<unknown> = Promise.resolve();

  /** Adds a step and hands back its outcome. A failed step doesn't stop those behind it. */
  run<Result>(step: () => Result | Promise<Result>): Promise<Result> {
    const outcome = this.#last.then(step);
    this.#last = outcome.catch(() => {});
    return outcome;
  }

  /** Resolves once every step added so far, and each added meanwhile, has ended. */
  async settled(): Promise<void> {
    let last: Promise<unknown> | null = null;
    while (last !== this.#last) {
      last = this.#last;
      await last;
    }
  }
}
