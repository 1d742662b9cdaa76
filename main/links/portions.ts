import type { FileMeta, LinkIndex, LinkIndexPortion } from "../../shared/links/records";

type List = Map<string, FileMeta | unknown[] | undefined>;

/** What a page has been sent of the link index; a value that is still to come is undefined. */
export type KnownLists = { [Name in keyof LinkIndex]?: List };

/** Links, headings and paths in a portion: some 300 KB, which a page reads in a few milliseconds. */
const PORTION_SIZE = 1500;

/** The next portion that a page lacks, which then counts as known; `null` when it has everything. */
export function cutPortion(known: KnownLists, index: LinkIndex): LinkIndexPortion | null {
  for (const list of ["fileMeta", "backlinks", "tagMap"] as const) {
    const current: List = index[list];
    const before = known[list];
    if (before === current) continue;

    const keys = Array.from(current.keys());
    const hasKeys = before !== undefined && isSameList(Array.from(before.keys()), keys);
    const after: List = new Map(keys.map((key) => [key, before?.get(key)]));
    const entries = cutEntries(after, current);
    if (hasKeys && entries.length === 0) {
      known[list] = current;
      continue;
    }
    for (const [key, value] of entries) after.set(key, value);
    known[list] = after;
    return { list, keys: hasKeys ? null : keys, entries };
  }
  return null;
}

function cutEntries(known: List, current: List) {
  const entries: [string, FileMeta | unknown[]][] = [];
  let size = 0;
  for (const [key, value] of current) {
    if (!value || known.get(key) === value) continue;
    if (size >= PORTION_SIZE) break;
    entries.push([key, value]);
    size += 1 + (Array.isArray(value) ? value.length : value.links.length + value.headings.length);
  }
  return entries;
}

function isSameList(a: string[], b: string[]): boolean {
  return a.length === b.length && a.every((item, i) => item === b[i]);
}
