import type { LinkIndex, LinkIndexSnapshot } from "./records";

export function deserializeLinkIndex(snapshot: LinkIndexSnapshot): LinkIndex {
  return {
    fileMeta: new Map(snapshot.fileMeta),
    backlinks: new Map(snapshot.backlinks),
    tagMap: new Map(snapshot.tagMap),
  };
}

/** The list from before when the new one has the very same items. */
export function keepSame<Item>(before: Item[] | undefined, now: Item[]): Item[] {
  const isSame = before?.length === now.length && now.every((item, i) => item === before[i]);
  return isSame ? before : now;
}
