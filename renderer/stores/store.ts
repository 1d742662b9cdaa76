import { useSyncExternalStore } from "react";

/** A value that lives outside the components and tells them when it is replaced. */
export class Store<State> {
  #state: State;
  #listeners = new Set<() => void>();

  constructor(state: State) {
    this.#state = state;
  }

  getState = (): State => this.#state;

  /** Replaces the value. The very same one tells nobody. */
  setState(state: State): void {
    if (state === this.#state) return;
    this.#state = state;
    for (const listener of Array.from(this.#listeners)) listener();
  }

  /** Calls `listener` after each change, until the returned function is called. */
  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };
}

export function useStore<State>(store: Store<State>): State {
  return useSyncExternalStore(store.subscribe, store.getState);
}

/** A part of the value: whoever shows it rests while that part stays the same. */
export function usePartOf<State, Part>(store: Store<State>, pick: (state: State) => Part): Part {
  return useSyncExternalStore(store.subscribe, () => pick(store.getState()));
}
