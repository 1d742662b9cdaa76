import type { Api, BridgeMethods } from "../shared/bridge-contract";
import { LastingMap } from "../shared/links/lasting-map";
import {
  EMPTY_LINK_INDEX,
  groupLinks,
  groupTags,
  keepSameParts,
  serializeLinkIndex,
  updateLinkIndex,
} from "../shared/links/link-index";
import type {
  FileMeta,
  LastingLinkIndex,
  LinkIndexPortion,
  LinkIndexSnapshot,
  SentFile,
} from "../shared/links/records";
import { SerialQueue } from "../shared/serial-queue";

/**
 * Serves whole snapshots of the link index, put together from the portions that cross. What a file says
 * as before is the same object, and an unchanged index the same snapshot.
 */
export function followLinkIndex({
  getPortion,
  onChanged,
}: BridgeMethods["linkIndexTransfer"]): Api["linkIndex"] {
  let arriving = new ArrivingLinks();
  let snapshot: LinkIndexSnapshot | null = null;

  async function fetchSnapshot(): Promise<LinkIndexSnapshot | null> {
    let asked = getPortion();
    for (let portion = await asked; portion !== "all is known"; portion = await asked) {
      if (!portion) {
        arriving = new ArrivingLinks();
        snapshot = null;
        return null;
      }
      asked = getPortion(); // it comes while this one is taken in
      arriving.add(portion);
    }
    // With thousands of notes this takes some time, and whoever waits for the index has work too.
    const { isNewTree } = arriving;
    if (isNewTree) await nextTask();
    const index = await arriving.complete();
    if (isNewTree) await nextTask();
    if (index !== snapshot?.index) snapshot = serializeLinkIndex(index);
    return snapshot;
  }

  // One after another, as each portion builds on those before it. Whoever asks while one waits for its
  // turn gets the same.
  const queue = new SerialQueue();
  let next: Promise<LinkIndexSnapshot | null> | null = null;
  function getSnapshot(): Promise<LinkIndexSnapshot | null> {
    next ??= queue.run(() => {
      next = null;
      return fetchSnapshot();
    });
    return next;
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

function nextTask(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}

/** Puts the portions together. */
class ArrivingLinks {
  #index = EMPTY_LINK_INDEX;
  /** Every note and canvas in the order of the tree, and their numbers in it. */
  #paths: string[] = [];
  #places = new Map<string, number>();
  /** Whether files have come or gone, as for the first index. */
  isNewTree = false;
  /** What has come since the index was last complete. */
  #files = new Map<string, FileMeta | null>();

  add({ paths, files }: LinkIndexPortion): void {
    if (paths) {
      this.#paths = paths;
      this.#places = new Map(paths.map((path, place) => [path, place]));
      this.isNewTree = true;
    }
    for (const { place, meta } of files) {
      const path = this.#paths[place] as string;
      const before = this.#index.fileMeta.get(path);
      this.#files.set(path, meta && keepSameParts(before, readMeta(path, meta, this.#paths)));
    }
  }

  /** The index that the portions tell of, once the last has come. */
  async complete(): Promise<LastingLinkIndex> {
    const before = this.#index.fileMeta;
    const fileMeta = this.isNewTree ? this.#listFiles() : before.with(this.#files);
    if (this.isNewTree && fileMeta.size > 2 * before.size) {
      // Most is new, as when a study opens or a large pack is installed. All at once would hold up the
      // window for longer than anything else there.
      await nextTask();
      const backlinks = groupLinks(fileMeta, this.#index);
      await nextTask();
      this.#index = { fileMeta, backlinks, tagMap: groupTags(fileMeta, this.#index) };
    } else {
      const changedPaths = this.isNewTree ? fileMeta.keysUnlike(before) : [...this.#files.keys()];
      this.#index = updateLinkIndex(this.#index, fileMeta, changedPaths, this.#places);
    }
    this.isNewTree = false;
    this.#files.clear();
    return this.#index;
  }

  #listFiles(): LastingMap<FileMeta> {
    const files = this.#paths.flatMap((path): [string, FileMeta][] => {
      const news = this.#files.get(path);
      const meta = news === undefined ? this.#index.fileMeta.get(path) : news;
      return meta ? [[path, meta]] : [];
    });
    return new LastingMap(files);
  }
}

function readMeta(
  sourcePath: string,
  { links, tags, headings }: NonNullable<SentFile["meta"]>,
  paths: string[],
): FileMeta {
  return {
    links: links.map(([target, alias, leadsTo]) => ({
      sourcePath,
      target,
      alias,
      resolvedPath: typeof leadsTo === "number" ? (paths[leadsTo] ?? null) : leadsTo,
    })),
    tags,
    headings,
  };
}
