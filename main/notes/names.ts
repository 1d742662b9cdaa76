import { lstat, readdir } from "node:fs/promises";
import { join, parse, relative, sep } from "node:path";
import { nameKey } from "../../shared/name-key";
import { sanitizeFilename } from "../../shared/paths";
import { fitFileName } from "../frame/atomic-write";

/** Names that Windows keeps for devices, in upper case. */
const RESERVED_NAMES: ReadonlySet<string> = new Set([
  ...["CON", "PRN", "AUX", "NUL"],
  ...Array.from({ length: 9 }, (_, i) => [`COM${i + 1}`, `LPT${i + 1}`]).flat(),
]);

const LAST_NUMBER = 999;

/** What a proposed name leaves for a file that listings show: they skip names that begin with a dot. */
export function cleanNewName(name: string): string {
  return sanitizeFilename(name).replace(/^[.\s]+/, "");
}

/** Whether Windows keeps a name for a device, whatever its extension: nobody could open it there. */
export function isReservedName(name: string): boolean {
  return RESERVED_NAMES.has(stemOf(name).toUpperCase());
}

export function assertNotReserved(name: string): void {
  if (!isReservedName(name)) return;
  throw new Error(`"${stemOf(name)}" is a reserved name on Windows. Pick another.`);
}

function stemOf(name: string): string {
  return name.replace(/\..*/s, "").trim();
}

/**
 * Fails for the name of a file that Windows can't have. "Sermon: Grace.md" would even be made there, as a
 * hidden part of an empty file "Sermon".
 */
export function assertPossibleName(name: string, platform = process.platform): void {
  if (platform !== "win32") return;
  assertNotReserved(name);
  const signs = new Set(name.match(/[<>:"|?*]/g));
  if (signs.size === 0) return;
  const list = Array.from(signs, (sign) => `“${sign}”`).join(" or ");
  throw new Error(`No name on Windows can hold ${list}. Leave that out.`);
}

/** What a new folder can be called: on Windows Explorer opens none that ends with a dot or a blank. */
export function fitFolderName(name: string, platform = process.platform): string {
  return platform === "win32" ? name.replace(/[. ]+$/, "") : name;
}

/**
 * "Sermon.md", "Sermon 1.md", "Sermon 2.md" and so on, each cut to what a file system takes. A copy
 * begins with the number 1.
 */
export function* numberedNames(
  base: string,
  extension: string,
  { first = 0, last = LAST_NUMBER } = {},
): Generator<string> {
  for (let i = first; i <= last; i++) {
    yield fitFileName(base, i === 0 ? extension : ` ${i}${extension}`);
  }
}

/**
 * Runs `create` with the path of each name in turn until it finds one free, and hands that path
 * back; `null` when all are taken. `create` must fail with "EEXIST" and change nothing where
 * something exists.
 */
export async function createUnderFreeName(
  folder: string,
  names: Iterable<string>,
  create: (path: string) => Promise<unknown>,
): Promise<string | null> {
  for (const name of names) {
    const path = join(folder, name);
    try {
      await create(path);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
  return null;
}

/** Fails when the folder holds another entry of this name, in any letter case and however it is stored. */
export async function assertNoCaseCollision(
  folder: string,
  name: string,
  excludedPath?: string,
): Promise<void> {
  const entries = await readdir(folder).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const taken = entries.find(
    (entry) => nameKey(entry) === nameKey(name) && join(folder, entry) !== excludedPath,
  );
  if (taken !== undefined) throw new Error(`A folder named "${taken}" already exists here.`);
}

/** What folders hold, so that many paths can be looked up at once. */
type Listings = Map<string, Promise<string[]>>;

/**
 * A path with its names as their folders list them, as one note may be called in several ways: disks of
 * Macs and Windows ignore the case of letters, and "é" is stored whole or in two pieces. What has a
 * name that isn't listed stays as it is. `root`, where it begins, counts as it is written.
 */
export async function asListed(
  path: string,
  root = rootOf(path),
  listings: Listings = new Map(),
): Promise<string> {
  let listed = root;
  for (const name of relative(root, path).split(sep)) {
    listed = join(listed, await findListedName(listed, name, listings));
  }
  return listed;
}

/** Windows writes the letter of a drive large. */
function rootOf(path: string): string {
  return parse(path).root.replace(/^[a-z]:/, (drive) => drive.toUpperCase());
}

async function findListedName(folder: string, name: string, listings: Listings): Promise<string> {
  // One may pass through folders that one can't list.
  const listing = listings.get(folder) ?? readdir(folder).catch(() => []);
  listings.set(folder, listing);
  const names = await listing;
  if (names.includes(name)) return name;
  const namesakes = names.filter((other) => nameKey(other) === nameKey(name));
  const sameLetters = namesakes.find((other) => other.normalize() === name.normalize());
  if (sameLetters !== undefined || namesakes.length === 0) return sameLetters ?? name;
  const isCaseIgnored = await exists(join(folder, name));
  return (isCaseIgnored && namesakes[0]) || name;
}

/** Whether there is an entry, a link that leads nowhere included. */
export async function exists(path: string): Promise<boolean> {
  try {
    await lstat(path);
    return true;
  } catch (error) {
    if (isMissing(error)) return false;
    throw error;
  }
}

/** Whether something other than the entry itself has the path that it is to get. */
export async function isTaken(newPath: string, path: string): Promise<boolean> {
  if (!(await exists(newPath))) return false;
  // Where the disk ignores the case of letters, the entry is found under its new name already. Two
  // names of other letters can lead to one file as well, and some disks don't tell files apart.
  if (newPath.toLowerCase() !== path.toLowerCase()) return true;
  const [there, own] = await Promise.all(
    [newPath, path].map((path) => lstat(path, { bigint: true })),
  );
  return there?.ino !== own?.ino || there?.dev !== own?.dev;
}

/** Whether a step has failed because there is no such file or folder. */
export function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === "ENOENT";
}
