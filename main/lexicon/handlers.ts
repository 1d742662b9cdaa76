/*
 * Connects three lexicon channels to their lookups; ids go on unchecked by type here, since the
 * lookups sort out unusable ones.
 */
import { createIpcHandler } from "../frame/ipc";
import { listAvailableLexicons, lookupStrong, lookupStrongMany } from "./lexicons";

export function registerLexiconHandlers(): void {
  createIpcHandler("lexicon:list-installed", listAvailableLexicons);
  createIpcHandler("lexicon:lookup", (_sender, id) => lookupStrong(id));
  createIpcHandler("lexicon:lookup-many", (_sender, ids) => lookupStrongMany(ids));
}
