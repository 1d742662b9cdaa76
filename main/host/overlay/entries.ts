import { compareByName } from "../../../shared/by-name";
import { foldLetters } from "../../../shared/fold-letters";
import { extensionOf } from "../../../shared/paths";
import type { DialogFilter } from "../../../shared/study";
import type { FolderEntry } from "../file-dialogs/records";

export type Column = "name" | "modifiedAt" | "size";

export interface Sorting {
  column: Column;
  isDescending: boolean;
}

/** The entries that a dialog shows: all folders, then the files that pass the filter. */
export function arrangeEntries(
  entries: FolderEntry[],
  filter: DialogFilter | undefined,
  { column, isDescending }: Sorting,
): FolderEntry[] {
  const shown = entries.filter((entry) => entry.isFolder || passes(entry.name, filter));
  const direction = isDescending ? -1 : 1;
  return shown.sort((a, b) => {
    if (a.isFolder !== b.isFolder) return a.isFolder ? -1 : 1;
    if (column === "name") return direction * compareByName(a.name, b.name);
    return direction * (a[column] - b[column]) || compareByName(a.name, b.name);
  });
}

function passes(name: string, filter: DialogFilter | undefined): boolean {
  if (!filter || filter.extensions.includes("*")) return true;
  const ownName = name.toLowerCase();
  return filter.extensions.some((extension) => ownName.endsWith(`.${extension.toLowerCase()}`));
}

/** A typed name as the file will have it: with the filter's extension when it has none. */
export function completeName(name: string, filter: DialogFilter | undefined): string {
  const extension = filter?.extensions.find((extension) => extension !== "*");
  // The number in "Acts 2.1" and the surname in "St. Paul" are no extensions.
  const hasOwn = /^\.(?=\d*[a-z])[a-z\d]+$/i.test(extensionOf(name));
  return hasOwn || !extension ? name : `${name}.${extension}`;
}

/** What the person has selected, by name, and where the next arrow key or Shift goes on from. */
export interface Selection {
  names: ReadonlySet<string>;
  /** The entry that was touched last. */
  current: string | null;
  /** Where a range begins. */
  anchor: string | null;
}

export const NOTHING_SELECTED: Selection = { names: new Set(), current: null, anchor: null };

export function selectOnly(name: string): Selection {
  return { names: new Set([name]), current: name, anchor: name };
}

/** Adds an entry to the others, or takes it out again. */
export function toggle({ names }: Selection, name: string): Selection {
  const next = new Set(names);
  if (!next.delete(name)) next.add(name);
  return { names: next, current: name, anchor: name };
}

/** Selects everything from where the range began to the entry at `index`. */
export function extendTo(selection: Selection, entries: FolderEntry[], index: number): Selection {
  const anchor = entries.findIndex(({ name }) => name === selection.anchor);
  const [first, last] = [Math.max(anchor, 0), index].sort((a, b) => a - b);
  const names = entries.slice(first, (last ?? index) + 1).map(({ name }) => name);
  return {
    names: new Set(names),
    current: entries[index]?.name ?? null,
    anchor: entries[Math.max(anchor, 0)]?.name ?? null,
  };
}

/**
 * The entry that typed letters lead to, -1 when there is none. One letter, typed again and again,
 * goes through all entries that begin with it.
 */
export function findTyped(entries: FolderEntry[], typed: string, current: number): number {
  const isRepeated = new Set(typed).size === 1;
  const [start, text] = isRepeated ? [current + 1, typed.slice(0, 1)] : [current, typed];
  const matches = ({ name }: FolderEntry) => foldLetters(name).startsWith(foldLetters(text));
  const next = entries.findIndex((entry, i) => i >= start && matches(entry));
  return next >= 0 ? next : entries.findIndex(matches);
}

const dates = new Intl.DateTimeFormat(undefined, { dateStyle: "medium", timeStyle: "short" });

export function formatDate(ms: number): string {
  return ms === 0 ? "" : dates.format(ms);
}

export function formatSize(bytes: number): string {
  if (bytes < 1000) return `${bytes} B`;
  const power = Math.min(Math.floor(Math.log10(bytes) / 3), 4);
  const number = bytes / 1000 ** power;
  return `${number.toFixed(number < 10 ? 1 : 0)} ${["", "kB", "MB", "GB", "TB"][power]}`;
}
