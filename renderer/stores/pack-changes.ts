import type { Api } from "../../shared/bridge-contract";
import { Store, useStore } from "./store";

/**
 * How often each pack has come, changed or gone since the window opened, by its id. Whoever shows what
 * packs hold asks for it again when this changes.
 */
export const packChanges = new Store<ReadonlyMap<string, number>>(new Map());

export function notePackChange(packId: string): void {
  const changes = packChanges.getState();
  packChanges.setState(new Map(changes).set(packId, (changes.get(packId) ?? 0) + 1));
}

/** Hears of every install, whoever asked for it. Returns the way to end it. */
export function followInstalls({ onProgress }: Pick<Api["library"], "onProgress">): () => void {
  return onProgress(({ packId, phase }) => {
    if (phase === "done") notePackChange(packId);
  });
}

/** Tells one state of a translation's text from the others. */
export function useTranslationEdition(translationId: string): number {
  return useStore(packChanges).get(`bible.${translationId.toLowerCase()}`) ?? 0;
}
