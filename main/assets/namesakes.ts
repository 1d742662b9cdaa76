import { basename } from "node:path";
import { nameKey } from "../../shared/name-key";
import { collectFiles } from "../notes/walk";
import { findAllowedRoot } from "./allowed-roots";

/** A note may ask for many files in one go, and the study is looked through once. */
const FRESH_MS = 2000;

/** Where the files of each study lie, by their `nameKey`. */
const lists = new Map<string, Promise<Map<string, string[]>>>();

/**
 * The files of a study that have the name of a missing one: other programs embed a file by its name
 * alone, wherever it lies, or by the end of its way. Only where there is just one is it clear what is
 * meant.
 */
export async function findNamesakes(missingPath: string): Promise<string[]> {
  const root = findAllowedRoot(missingPath);
  if (root === null) return [];
  let list = lists.get(root);
  if (!list) {
    list = listByName(root);
    lists.set(root, list);
    setTimeout(() => lists.delete(root), FRESH_MS).unref();
  }
  const namesakes = (await list).get(nameKey(basename(missingPath))) ?? [];
  const alike = namesakes.map((path) => countAlikeFolders(path, missingPath));
  return namesakes.filter((_, i) => alike[i] === Math.max(...alike));
}

/** How many folders two ways have in common from their end. */
function countAlikeFolders(path: string, other: string): number {
  const [folders, others] = [path, other].map((way) =>
    nameKey(way).split(/[\\/]/).reverse().slice(1),
  ) as [string[], string[]];
  const end = folders.findIndex((folder, i) => folder !== others[i]);
  return end < 0 ? folders.length : end;
}

/** There are new files, which may be those that are missing. */
export function forgetNamesakes(): void {
  lists.clear();
}

async function listByName(root: string): Promise<Map<string, string[]>> {
  const byName = new Map<string, string[]>();
  for (const { name, abs } of await collectFiles(root, () => true)) {
    const key = nameKey(name);
    byName.set(key, [...(byName.get(key) ?? []), abs]);
  }
  return byName;
}
