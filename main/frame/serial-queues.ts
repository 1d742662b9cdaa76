/**
 * A queue for each key, such as the path of a file: its steps run one after another, in the order
 * in which they were added. Those of different keys don't wait for each other.
 */
export class SerialQueues {
  /** Of each key in use its last step, which never fails here. */
  #last = new Map<string, Promise<unknown>>();

  /** Adds a step and hands back its outcome. A failed step doesn't stop those behind it. */
  run<Result>(key: string, step: () => Result | Promise<Result>): Promise<Result> {
    const outcome = (this.#last.get(key) ?? Promise.resolve()).then(step);
    const last = outcome
      .catch(() => {})
      .then(() => {
        if (this.#last.get(key) === last) this.#last.delete(key);
      });
    this.#last.set(key, last);
    return outcome;
  }

  /** Resolves once every step added so far, and each added meanwhile, has ended. */
  async settled(): Promise<void> {
    while (this.#last.size > 0) await Promise.all(this.#last.values());
  }
}
