import { realpath } from "node:fs";
import { lstat } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { asListed } from "../notes/names";

/** Its namesake in "node:fs/promises" asks the system, which can't tell on some drives. */
const findRealPath = promisify(realpath);

/**
 * The absolute path of what a stranger calls by a path relative to the study; `null` for what doesn't
 * lie in the study, on the disk too: a link may lead out of it. What is there has the name that its folder
 * lists.
 */
export async function findInStudy(studyRoot: string, path: unknown): Promise<string | null> {
  if (typeof path !== "string" || path === "" || isAbsolute(path) || path.includes("\0")) {
    return null;
  }
  const root = resolve(studyRoot);
  const calledPath = join(root, path);
  if (!isInside(root, calledPath)) return null;
  const absolutePath = await asListed(calledPath, root);
  const [realRoot, realPath] = await Promise.all([
    findRealPlace(root),
    findRealPlace(absolutePath),
  ]);
  const isReallyInside = realRoot !== null && realPath !== null && isInside(realRoot, realPath);
  return isReallyInside ? absolutePath : null;
}

function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/**
 * Where a path leads with all links followed. What does not exist yet counts as lying in its nearest
 * folder that does. `null` when that can't be told, as of a link to nothing: a write would follow it.
 */
async function findRealPlace(path: string): Promise<string | null> {
  try {
    return await findRealPath(path);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    const isMissing = (code === "ENOENT" || code === "ENOTDIR") && !(await exists(path));
    return isMissing && dirname(path) !== path ? findRealPlace(dirname(path)) : null;
  }
}

/** Whether there is anything at a path, a link to nothing included. */
export async function exists(path: string): Promise<boolean> {
  const stats = await lstat(path).catch(() => null);
  return stats !== null;
}
