import { LastingMap } from "./lasting-map";
import type { FileMeta, LastingLinkIndex, LinkIndexSnapshot, LinkRef } from "./records";

export const EMPTY_LINK_INDEX: LastingLinkIndex = {
  fileMeta: new LastingMap(),
  backlinks: new LastingMap(),
  tagMap: new LastingMap(),
};

/** The lists are made when someone reads them: for thousands of notes they take longer than a save. */
export function serializeLinkIndex(index: LastingLinkIndex): LinkIndexSnapshot {
  return {
    index,
    get fileMeta() {
      return Array.from(index.fileMeta);
    },
    get backlinks() {
      return Array.from(index.backlinks);
    },
    get tagMap() {
      return Array.from(index.tagMap);
    },
  };
}

export function deserializeLinkIndex(snapshot: LinkIndexSnapshot): LastingLinkIndex {
  return (
    snapshot.index ?? {
      fileMeta: new LastingMap(snapshot.fileMeta),
      backlinks: new LastingMap(snapshot.backlinks),
      tagMap: new LastingMap(snapshot.tagMap),
    }
  );
}

/** A file that says something else than before, or that has come or gone. */
interface Change {
  path: string;
  old: FileMeta | undefined;
  now: FileMeta | undefined;
}

/** How files are grouped by something that they name. */
interface Grouping<Item> {
  /** Hands over each item that a file has for a group. */
  visit(path: string, meta: FileMeta, take: (key: string, item: Item) => void): void;
  /** The file that an item comes from. */
  sourceOf(item: Item): string;
}

const BY_LINKED_FILE: Grouping<LinkRef> = {
  visit(_path, { links }, take) {
    for (const link of links) if (link.resolvedPath !== null) take(link.resolvedPath, link);
  },
  sourceOf: ({ sourcePath }) => sourcePath,
};

const BY_TAG: Grouping<string> = {
  visit(path, { tags }, take) {
    for (const tag of tags) take(tag, path);
  },
  sourceOf: (path) => path,
};

/** The backlinks of files that are given in their order. A list from before that is right stays. */
export function groupLinks(
  fileMeta: LastingMap<FileMeta>,
  before: LastingLinkIndex,
): LastingMap<LinkRef[]> {
  return group(fileMeta, BY_LINKED_FILE, before.backlinks);
}

/** The tags of files that are given in their order. A list from before that is right stays. */
export function groupTags(
  fileMeta: LastingMap<FileMeta>,
  before: LastingLinkIndex,
): LastingMap<string[]> {
  return group(fileMeta, BY_TAG, before.tagMap);
}

function group<Item>(
  fileMeta: LastingMap<FileMeta>,
  { visit }: Grouping<Item>,
  before: LastingMap<Item[]>,
): LastingMap<Item[]> {
  const groups = new Map<string, Item[]>();
  for (const [path, meta] of fileMeta) {
    visit(path, meta, (key, item) => {
      const items = groups.get(key);
      if (items) items.push(item);
      else groups.set(key, [item]);
    });
  }
  for (const [key, items] of before) {
    const now = groups.get(key);
    if (now) groups.set(key, keepSame(items, now));
  }
  return new LastingMap(groups);
}

/**
 * The index after some files have changed, from what all files say now. Whatever stays as it was
 * stays the same object. `places` numbers the files in their order.
 */
export function updateLinkIndex(
  before: LastingLinkIndex,
  fileMeta: LastingMap<FileMeta>,
  changedPaths: string[],
  places: ReadonlyMap<string, number>,
): LastingLinkIndex {
  if (changedPaths.length === 0) return before;
  const placeOf = (path: string) => places.get(path) ?? 0;
  const changes = changedPaths
    .map((path) => ({ path, old: before.fileMeta.get(path), now: fileMeta.get(path) }))
    .filter(({ old, now }) => old !== now)
    .sort((a, b) => placeOf(a.path) - placeOf(b.path));
  if (changes.length === 0) return before;
  const newLinks = changes.filter(({ old, now }) => old?.links !== now?.links);
  const newTags = changes.filter(({ old, now }) => old?.tags !== now?.tags);
  return {
    fileMeta,
    backlinks: regroup(before.backlinks, newLinks, BY_LINKED_FILE, placeOf),
    tagMap: regroup(before.tagMap, newTags, BY_TAG, placeOf),
  };
}

/** The groups after some files have changed, each in the order of the files, as the changes are. */
function regroup<Item>(
  before: LastingMap<Item[]>,
  changes: Change[],
  { visit, sourceOf }: Grouping<Item>,
  placeOf: (path: string) => number,
): LastingMap<Item[]> {
  if (changes.length === 0) return before;
  const changedPaths = new Set(changes.map(({ path }) => path));
  /** By key the items of files that are unchanged, and those of changed files. */
  const touched = new Map<string, { kept: Item[]; news: Item[] }>();
  function touch(key: string) {
    let group = touched.get(key);
    if (!group) {
      const items = before.get(key) ?? [];
      group = { kept: items.filter((item) => !changedPaths.has(sourceOf(item))), news: [] };
      touched.set(key, group);
    }
    return group;
  }
  for (const { path, old, now } of changes) {
    if (old) visit(path, old, (key) => touch(key));
    if (now) visit(path, now, (key, item) => touch(key).news.push(item));
  }

  const groups = new Map<string, Item[] | null>();
  for (const [key, { kept, news }] of touched) {
    const items = kept.length === 0 ? news : kept;
    if (items === kept)
      for (const item of news) insert(items, item, (one) => placeOf(sourceOf(one)));
    groups.set(key, items.length === 0 ? null : keepSame(before.get(key), items));
  }
  return before.with(groups);
}

/** Puts an item behind those whose place is not after its own. */
function insert<Item>(items: Item[], item: Item, placeOf: (item: Item) => number): void {
  const place = placeOf(item);
  let start = 0;
  let end = items.length;
  while (start < end) {
    const middle = (start + end) >> 1;
    if (placeOf(items[middle] as Item) <= place) start = middle + 1;
    else end = middle;
  }
  items.splice(start, 0, item);
}

/** What a file says now, with the very objects from before for all that it says as before. */
export function keepSameParts(before: FileMeta | undefined, now: FileMeta): FileMeta {
  if (!before) return now;
  const links = keepSameRecords(before.links, now.links);
  const tags = keepSame(before.tags, now.tags);
  const headings = keepSameRecords(before.headings, now.headings);
  const isSame = links === before.links && tags === before.tags && headings === before.headings;
  return isSame ? before : { links, tags, headings };
}

function keepSameRecords<Item>(before: Item[], now: Item[]): Item[] {
  if (before === now) return before;
  const known = new Map(before.map((item) => [JSON.stringify(item), item]));
  return keepSame(
    before,
    now.map((item) => known.get(JSON.stringify(item)) ?? item),
  );
}

/** The list from before when the new one has the very same items. */
export function keepSame<Item>(before: Item[] | undefined, now: Item[]): Item[] {
  const isSame = before?.length === now.length && now.every((item, i) => item === before[i]);
  return isSame ? before : now;
}
