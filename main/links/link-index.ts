import { keepSame } from "../../shared/links/link-index";
import type { FileMeta, LinkIndex, LinkRef } from "../../shared/links/records";

export const EMPTY_LINK_INDEX: LinkIndex = {
  fileMeta: new Map(),
  backlinks: new Map(),
  tagMap: new Map(),
};

/** A file that says something else than before, or that has come or gone. */
interface Change {
  path: string;
  old: FileMeta | undefined;
  now: FileMeta | undefined;
}

/** How files are grouped by something that they name. */
interface Grouping<Item> {
  itemsOf(path: string, meta: FileMeta): [key: string, item: Item][];
  /** The file that an item comes from. */
  sourceOf(item: Item): string;
}

const BY_LINKED_FILE: Grouping<LinkRef> = {
  itemsOf: (_path, { links }) =>
    links.flatMap((link) => (link.resolvedPath === null ? [] : [[link.resolvedPath, link]])),
  sourceOf: ({ sourcePath }) => sourcePath,
};

const BY_TAG: Grouping<string> = {
  itemsOf: (path, { tags }) => tags.map((tag) => [tag, path]),
  sourceOf: (path) => path,
};

/**
 * The index after some files have changed, from what all files say now. Whatever stays as it was
 * stays the same object. `places` numbers the files in their order.
 */
export function updateLinkIndex(
  before: LinkIndex,
  fileMeta: Map<string, FileMeta>,
  changedPaths: string[],
  places: Map<string, number>,
): LinkIndex {
  const changes = changedPaths
    .map((path) => ({ path, old: before.fileMeta.get(path), now: fileMeta.get(path) }))
    .filter(({ old, now }) => old !== now);
  if (changes.length === 0) return before;
  const newLinks = changes.filter(({ old, now }) => old?.links !== now?.links);
  const newTags = changes.filter(({ old, now }) => old?.tags !== now?.tags);
  return {
    fileMeta,
    backlinks: regroup(before.backlinks, newLinks, BY_LINKED_FILE, places),
    tagMap: regroup(before.tagMap, newTags, BY_TAG, places),
  };
}

/** The groups after some files have changed, each in the order of the files. */
function regroup<Item>(
  before: Map<string, Item[]>,
  changes: Change[],
  { itemsOf, sourceOf }: Grouping<Item>,
  places: Map<string, number>,
): Map<string, Item[]> {
  if (changes.length === 0) return before;
  const changedPaths = new Set(changes.map(({ path }) => path));
  const touched = new Map<string, Item[]>();
  /** A group without the items of changed files, to be given their new ones. */
  function touch(key: string): Item[] {
    let items = touched.get(key);
    if (!items) {
      items = (before.get(key) ?? []).filter((item) => !changedPaths.has(sourceOf(item)));
      touched.set(key, items);
    }
    return items;
  }
  for (const { path, old, now } of changes) {
    if (old) for (const [key] of itemsOf(path, old)) touch(key);
    if (now) for (const [key, item] of itemsOf(path, now)) touch(key).push(item);
  }

  const groups = new Map(before);
  const placeOf = (item: Item) => places.get(sourceOf(item)) ?? 0;
  for (const [key, items] of touched) {
    items.sort((a, b) => placeOf(a) - placeOf(b));
    if (items.length === 0) groups.delete(key);
    else groups.set(key, keepSame(before.get(key), items));
  }
  return groups;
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
