import type { Api, BridgeMethods } from "../shared/bridge-contract";
import { keepSame } from "../shared/links/link-index";
import type { LinkIndexPortion, LinkIndexSnapshot } from "../shared/links/records";

type Entry = [key: string, value: unknown];

/** The lists as they have arrived so far. An entry that is still to come is undefined. */
type Lists = Record<keyof LinkIndexSnapshot, Map<string, Entry | undefined>>;

/**
 * Serves whole snapshots of the link index, put together from the portions that cross. An entry that
 * says what it said before is the same object, and an unchanged index the same snapshot.
 */
export function followLinkIndex({
  getPortion,
  onChanged,
}: BridgeMethods["linkIndexTransfer"]): Api["linkIndex"] {
  let lists = emptyLists();
  let snapshot: LinkIndexSnapshot | null = null;

  async function fetchSnapshot(): Promise<LinkIndexSnapshot | null> {
    let portion = await getPortion();
    while (portion !== "all is known") {
      if (!portion) {
        lists = emptyLists();
        snapshot = null;
        return null;
      }
      addPortion(lists, portion);
      portion = await getPortion();
    }
    snapshot = makeSnapshot(lists, snapshot);
    return snapshot;
  }

  // One after another, as each portion builds on those before it.
  let latest: Promise<LinkIndexSnapshot | null> = Promise.resolve(null);
  function getSnapshot(): Promise<LinkIndexSnapshot | null> {
    latest = latest.catch(() => null).then(fetchSnapshot);
    return latest;
  }

  return {
    getSnapshot,
    onUpdated(handler) {
      let isWanted = true;
      const unsubscribe = onChanged(async () => {
        try {
          const snapshot = await getSnapshot();
          if (isWanted) handler(snapshot);
        } catch (error) {
          console.error("[bridge] an update of the link index failed", error);
        }
      });
      return () => {
        isWanted = false;
        unsubscribe();
      };
    },
  };
}

function emptyLists(): Lists {
  return { fileMeta: new Map(), backlinks: new Map(), tagMap: new Map() };
}

function addPortion(lists: Lists, { list, keys, entries }: LinkIndexPortion): void {
  const known = lists[list];
  if (keys) lists[list] = new Map(keys.map((key) => [key, known.get(key)]));
  for (const entry of entries) {
    const before = known.get(entry[0]);
    // After a new connection everything comes once more.
    const isSame = before && JSON.stringify(before) === JSON.stringify(entry);
    if (!isSame) lists[list].set(entry[0], entry);
  }
}

function makeSnapshot(lists: Lists, before: LinkIndexSnapshot | null): LinkIndexSnapshot {
  const listOf = (name: keyof LinkIndexSnapshot) =>
    keepSame<Entry | undefined>(before?.[name], Array.from(lists[name].values()));
  const now = {
    fileMeta: listOf("fileMeta"),
    backlinks: listOf("backlinks"),
    tagMap: listOf("tagMap"),
  } as LinkIndexSnapshot;
  const isSame =
    now.fileMeta === before?.fileMeta &&
    now.backlinks === before.backlinks &&
    now.tagMap === before.tagMap;
  return isSame ? before : now;
}
