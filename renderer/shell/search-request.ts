import { Store } from "../stores/store";

/**
 * The words that somebody else wants in the field of the search panel: a new record each time, also
 * for the same words. `null` until then.
 */
export const searchRequest = new Store<{ words: string } | null>(null);
