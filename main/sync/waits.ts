const RECONNECT_BASE_MS = 1000;
const RECONNECT_MAX_MS = 30_000;
/** Spreads the attempts of many machines, by a quarter either way. */
const RECONNECT_JITTER = 0.5;

/** A timer for attempts that fail: the wait grows from one to the next until `reset`. */
export class GrowingWaits {
  #delayMs = RECONNECT_BASE_MS;
  #timer: NodeJS.Timeout | undefined;

  get isWaiting(): boolean {
    return this.#timer !== undefined;
  }

  /** Whether attempts have failed for half a minute or more. */
  get areLong(): boolean {
    return this.#delayMs === RECONNECT_MAX_MS;
  }

  /** Runs `attempt` after the next wait, in place of any that waits already. */
  schedule(attempt: () => void): void {
    const jitter = 1 + (Math.random() - 0.5) * RECONNECT_JITTER;
    const waitMs = Math.round(this.#delayMs * jitter);
    this.#delayMs = Math.min(this.#delayMs * 2, RECONNECT_MAX_MS);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#timer = undefined;
      attempt();
    }, waitMs);
  }

  /** The next wait is short again. One that runs goes on. */
  reset(): void {
    this.#delayMs = RECONNECT_BASE_MS;
  }

  cancel(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
