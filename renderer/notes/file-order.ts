import { compareByName } from "../../shared/by-name";
import { isWithin, toSlashes } from "../../shared/paths";
import type { FileOrder } from "../../shared/study";
import { pathAfterTopicRename, TOPICS_ROOT_NAME } from "../../shared/topic-names";

/*
 * The order that a person has given to notes and topics. No function changes the map that it gets;
 * the very same one comes back where a rename or a removal changes nothing.
 */

/** A folder's key: its path from the study's root with "/" between, empty for the root itself. */
export function orderKey(studyRoot: string, parentAbsPath: string): string {
  const root = toSlashes(studyRoot);
  const folder = toSlashes(parentAbsPath);
  if (folder === root) return "";
  const prefix = root.endsWith("/") ? root : `${root}/`;
  return folder.startsWith(prefix) ? folder.slice(prefix.length) : folder;
}

/**
 * The names in a folder as they are shown: first those that have been given a place, then the others
 * by the number that `lookup` has for them, and by name.
 */
export function sortBasenames(
  names: readonly string[],
  studyRoot: string,
  parentAbsPath: string,
  order: FileOrder,
  lookup: (name: string) => number,
): string[] {
  const present = new Set(names);
  const placed = new Set(
    listOf(order, orderKey(studyRoot, parentAbsPath)).filter((name) => present.has(name)),
  );
  const others = names.filter((name) => !placed.has(name));
  others.sort((a, b) => lookup(a) - lookup(b) || compareByName(a, b));
  return [...placed, ...others];
}

/** Gives the names in a folder their order; an empty list takes it away. */
export function applyReorder(
  order: FileOrder,
  studyRoot: string,
  parentAbsPath: string,
  orderedNames: readonly string[],
): FileOrder {
  return withList(order, orderKey(studyRoot, parentAbsPath), [...orderedNames]);
}

/**
 * A new order of the names that a person sees, with those that they don't: each stays behind the name
 * that it has stood behind.
 */
export function withUnseenNames(
  order: FileOrder,
  studyRoot: string,
  parentAbsPath: string,
  orderedNames: readonly string[],
): string[] {
  const seen = new Set(orderedNames);
  /** By the name that they stand behind; those before all others by "". */
  const unseen = new Map<string, string[]>();
  let before = "";
  for (const name of listOf(order, orderKey(studyRoot, parentAbsPath))) {
    if (seen.has(name)) before = name;
    else unseen.set(before, [...(unseen.get(before) ?? []), name]);
  }
  return ["", ...orderedNames].flatMap((name) => [name, ...(unseen.get(name) ?? [])]).slice(1);
}

/** A renamed note or folder keeps its place, and what is in the folder its order. */
export function renamePathInOrder(
  order: FileOrder,
  studyRoot: string,
  oldAbsPath: string,
  newAbsPath: string,
): FileOrder {
  const parentKey = orderKey(studyRoot, parentOf(oldAbsPath));
  const names = listOf(order, parentKey);
  const index = names.indexOf(basenameOf(oldAbsPath));
  const isMoved = parentOf(oldAbsPath) !== parentOf(newAbsPath);
  let renamed = order;
  if (isMoved) renamed = withoutName(order, parentKey, basenameOf(oldAbsPath));
  else if (index >= 0) {
    renamed = withList(order, parentKey, names.with(index, basenameOf(newAbsPath)));
  }

  const oldKey = orderKey(studyRoot, oldAbsPath);
  const newKey = orderKey(studyRoot, newAbsPath);
  const isTopic = parentOf(oldKey) === TOPICS_ROOT_NAME;
  return mapKeysWithin(renamed, oldKey, (key, names) => [
    newKey + key.slice(oldKey.length),
    isTopic
      ? names.map((name) => basenameOf(pathAfterTopicRename(`${key}/${name}`, oldKey, newKey)))
      : names,
  ]);
}

/** Forgets a note or folder that is gone, and what was in it. */
export function removePathFromOrder(
  order: FileOrder,
  studyRoot: string,
  absPath: string,
): FileOrder {
  const parentKey = orderKey(studyRoot, parentOf(absPath));
  const rest = withoutName(order, parentKey, basenameOf(absPath));
  return mapKeysWithin(rest, orderKey(studyRoot, absPath), () => null);
}

export function fileOrderEquals(a: FileOrder, b: FileOrder): boolean {
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => {
      const names = listOf(a, key);
      const others = listOf(b, key);
      const isSame = names.length === others.length && names.every((name, i) => name === others[i]);
      return isSame && Object.hasOwn(b, key);
    })
  );
}

function parentOf(path: string): string {
  return path.slice(0, Math.max(lastSeparator(path), 0));
}

function basenameOf(path: string): string {
  return path.slice(lastSeparator(path) + 1);
}

function lastSeparator(path: string): number {
  return Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"));
}

/** A folder may be called "constructor", which every object has. */
function listOf(order: FileOrder, key: string): string[] {
  return (Object.hasOwn(order, key) && order[key]) || [];
}

function withList(order: FileOrder, key: string, names: string[]): FileOrder {
  if (names.length > 0) return { ...order, [key]: names };
  const { [key]: _, ...others } = order;
  return others;
}

function withoutName(order: FileOrder, key: string, name: string): FileOrder {
  const names = listOf(order, key);
  if (!names.includes(name)) return order;
  return withList(
    order,
    key,
    names.filter((other) => other !== name),
  );
}

/** Replaces or drops the entries of a folder and of those below it. */
function mapKeysWithin(
  order: FileOrder,
  folderKey: string,
  update: (key: string, names: string[]) => [string, string[]] | null,
): FileOrder {
  const entries = Object.entries(order);
  const inside = entries.filter(([key]) => isWithin(folderKey, key));
  if (inside.length === 0) return order;
  return Object.fromEntries([
    ...entries.filter(([key]) => !isWithin(folderKey, key)),
    // Last, as a folder that has vanished may have left an entry under the new key.
    ...inside.map(([key, names]) => update(key, names)).filter((entry) => entry !== null),
  ]);
}
