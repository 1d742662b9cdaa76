/*
 * Reads folders for a file dialog and turns what a person types into a place to go or a file path.
 * `follow` and `makeFolder` both end in `readFolder`, so their answer already holds what the new
 * folder shows. A folder that can't be listed comes back with a `problem`, while a path that can't
 * be followed or a folder that can't be made throws an error with words for the person. Nothing is
 * remembered between calls.
 */
import type { Dirent } from "node:fs";
import { access, constants, mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, parse, resolve } from "node:path";
import { sanitizeFilename } from "../../../shared/paths";
import { fanOut } from "../../frame/fan-out";
import { ICLOUD_NAME, iCloudFolder } from "../../frame/folders";
import { explainRefusal } from "../../frame/refused-folders";
import { assertPossibleName, fitFolderName } from "../../notes/names";
import type { Destination, Folder, FolderEntry, FolderLink } from "./records";

/** What a folder shows in a dialog. One that can't be read is empty and says why. */
export async function readFolder(path: string): Promise<Folder> {
  // Worked out before the folder is read, so that one that can't be read still shows where it lies
  // and a person can go up from it.
  const folder = { path, way: wayTo(path) };
  try {
    const found = await readdir(path, { withFileTypes: true });
    const visible = found.filter(({ name }) => !name.startsWith("."));
    const entries = await fanOut(visible, (entry) => readEntry(path, entry));
    return { ...folder, entries: entries.filter((entry) => entry !== null), problem: null };
  } catch (error) {
    return { ...folder, entries: [], problem: explain(error, path) };
  }
}

/** Follows a path as a person types it in the folder `from`. */
export async function follow(typed: string, from: string): Promise<Destination> {
  // The replacement is a function because "$" in a replacement string has a special meaning. From
  // "/home/me/Topics", "../Slides" gives "/home/me/Slides", and "~x" stays a plain name.
  const path = resolve(
    from,
    typed.replace(/^~(?=$|[\\/])/, () => homedir()),
  );
  const stats = await statIfThere(path);
  if (stats?.isDirectory()) return { kind: "folder", folder: await readFolder(path) };
  const parent = dirname(path);
  if (!stats) assertPossibleName(basename(path));
  // Something that exists proves its parent, so this second look is for new names. "/nowhere/at
  // all" fails here and names "/nowhere".
  if (!stats && !(await statIfThere(parent))?.isDirectory()) {
    throw new Error(`There is no folder "${parent}"`);
  }
  // Asks about the folder and not the file, and takes a refusal as an answer instead of an error.
  const isWritable = await access(parent, constants.W_OK).then(
    () => true,
    () => false,
  );
  return { kind: "file", path, exists: stats !== null, isWritable };
}

/** Makes a folder and goes there. */
export async function makeFolder(typed: string, parent: string): Promise<Destination> {
  const name = typed.trim();
  if (name === "") throw new Error("Name cannot be empty");
  if (name.startsWith(".")) throw new Error("Name cannot start with a dot");
  if (sanitizeFilename(name) !== name) throw new Error("Name contains invalid characters");
  const path = join(parent, fitFolderName(name));
  try {
    // Not recursive, so a name that is taken fails with EEXIST instead of quietly passing for a
    // new folder.
    await mkdir(path);
  } catch (error) {
    throw new Error(explain(error, path));
  }
  return { kind: "folder", folder: await readFolder(path) };
}

/** The folder itself, or the nearest one above it that is still there. */
export async function nearestFolder(path: string): Promise<string> {
  const stats = await stat(path).catch(() => null);
  const parent = dirname(path);
  // The root is its own parent, which ends the climb even if the root can't be read.
  return stats?.isDirectory() || parent === path ? path : nearestFolder(parent);
}

/** `null` for what is neither file nor folder, and for a link that leads nowhere. */
async function readEntry(parent: string, entry: Dirent): Promise<FolderEntry | null> {
  const { name } = entry;
  // `stat` follows links, so a link to a folder counts as a folder. Where it fails, the type found
  // by `readdir` still decides, and size and date become 0.
  const stats = await stat(join(parent, name)).catch(() => null);
  const isFolder = (stats ?? entry).isDirectory();
  if (!isFolder && !(stats ?? entry).isFile()) return null;
  return { name, isFolder, size: stats?.size ?? 0, modifiedAt: stats?.mtimeMs ?? 0 };
}

/** A person's way begins at home or in their cloud, and elsewhere at the disk. */
function wayTo(path: string): FolderLink[] {
  if (path === iCloudFolder()) return [{ name: ICLOUD_NAME, path }];
  if (path === homedir()) return [{ name: "Home", path }];
  const parent = dirname(path);
  if (parent === path) return [{ name: parse(path).root, path }];
  // With home at "/home/me", "/home/me/Sermons/Easter" gives Home, Sermons, Easter.
  return [...wayTo(parent), { name: basename(path), path }];
}

async function statIfThere(path: string) {
  try {
    return await stat(path);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    // ENOTDIR means that a file stands where the path needs a folder, so nothing can be there
    // either.
    if (code === "ENOENT" || code === "ENOTDIR") return null;
    throw new Error(explain(error, path));
  }
}

function explain(error: unknown, path: string): string {
  const { code, message } = explainRefusal(error as NodeJS.ErrnoException, path);
  switch (code) {
    case "EACCES":
    case "EPERM":
      return `You have no permission for "${path}"`;
    case "EEXIST":
      return `There is something named "${basename(path)}" already`;
    case "ENOENT":
      return `"${path}" is no longer there`;
    default:
      return message;
  }
}
