import { Store } from "../stores/store";

/**
 * Somebody wants the field of the search panel, perhaps with words in it: a new record each time, also
 * for the same words. `null` when it has been followed.
 */
export const searchRequest = new Store<{ words?: string } | null>(null);
