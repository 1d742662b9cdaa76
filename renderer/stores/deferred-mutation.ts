import { useEffect, useLayoutEffect, useState } from "react";
import { Store, useStore } from "./store";

export interface DeferredMutationOptions<Value> {
  /** How long no new value may come before the last one is written. */
  debounceMs: number;
  /** Writes a value. */
  mutationFn: (value: Value) => Promise<unknown>;
  onSuccess?: (value: Value) => void;
  onError?: (value: Value, error: Error) => void;
}

export interface DeferredMutationState {
  /** Whether a write runs. */
  isPending: boolean;
  /** Whether something waits to be written or is being written. */
  isDirty: boolean;
  /** Why the last write failed; `null` when it didn't. */
  error: Error | null;
}

/**
 * Writes values after a quiet time, one after another. While it waits, a value is replaced by the
 * next one; once queued, it is written as it is, whatever comes after it.
 */
export class DeferredMutation<Value> extends Store<DeferredMutationState> {
  /** Read anew at every step, so they may be replaced. */
  options: DeferredMutationOptions<Value>;

  /** The value that waits for the quiet time to end. */
  #held: { value: Value } | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** The values that wait for the write before them. */
  #queued: Value[] = [];
  #lastWrite: Promise<unknown> = Promise.resolve();
  #runningWrites = 0;

  constructor(options: DeferredMutationOptions<Value>) {
    super({ isPending: false, isDirty: false, error: null });
    this.options = options;
  }

  /** Writes the value when no other has come for the quiet time. */
  schedule = (value: Value): void => {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.#enqueue, this.options.debounceMs);
    this.#held = { value };
    this.#update();
  };

  /** Ends the quiet time and resolves when all is written. Never fails: see `error`. */
  flush = async (): Promise<void> => {
    this.#enqueue();
    await this.#lastWrite;
  };

  /** The value that still waits for the quiet time to end. */
  getPending = (): Value | null => this.#held?.value ?? null;

  clearError = (): void => this.#update(null);

  /**
   * Starts all that is left to write before it returns, even while another write runs: for the last
   * moment, after which nobody may be there to hear that the other has ended.
   */
  finish = (): void => {
    this.#enqueue();
    const writes = this.#queued.splice(0).map((value) => this.#write(value));
    this.#lastWrite = Promise.allSettled([this.#lastWrite, ...writes]);
  };

  #enqueue = (): void => {
    clearTimeout(this.#timer);
    if (!this.#held) return;
    this.#queued.push(this.#held.value);
    this.#held = null;
    this.#lastWrite = this.#lastWrite.then(async () => {
      // None is left when `finish` came first.
      for (const value of this.#queued.splice(0, 1)) await this.#write(value);
    });
  };

  async #write(value: Value): Promise<void> {
    this.#runningWrites += 1;
    this.#update();
    let error: Error | null = null;
    try {
      await this.options.mutationFn(value);
    } catch (failure) {
      error = failure as Error;
    }
    this.#runningWrites -= 1;
    this.#update(error);
    try {
      if (error) this.options.onError?.(value, error);
      else this.options.onSuccess?.(value);
    } catch (failure) {
      console.error("[deferred-mutation] a callback failed", failure); // the next write must come
    }
  }

  #update(error = this.getState().error): void {
    const isPending = this.#runningWrites > 0;
    const isDirty = isPending || this.#held !== null || this.#queued.length > 0;
    this.setState({ isPending, isDirty, error });
  }
}

/** A `DeferredMutation` for one component. What is left when the component goes is written at once. */
export function useDeferredMutation<Value>(options: DeferredMutationOptions<Value>) {
  const [mutation] = useState(() => new DeferredMutation(options));
  useLayoutEffect(() => {
    mutation.options = options;
  });
  useEffect(() => mutation.finish, [mutation]);

  const { schedule, flush, getPending, clearError } = mutation;
  return { ...useStore(mutation), schedule, flush, getPending, clearError };
}
