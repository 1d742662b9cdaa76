import { isAbsolute, relative, resolve } from "node:path";

const allowedRoots = new Set<string>();

/** Lets the window load files that lie inside this study, until the program ends. */
export function allowStudyRoot(rootPath: string): void {
  if (isAbsolute(rootPath)) allowedRoots.add(resolve(rootPath));
}

/** Whether a path lies in a study that the window has opened. Links are not followed. */
export function isPathWithinAllowedStudyRoot(absolutePath: string): boolean {
  return findAllowedRoot(absolutePath) !== null;
}

/** The study that a path lies in, of those that the window has opened. */
export function findAllowedRoot(absolutePath: string): string | null {
  const isAround = (root: string) => findWayInside(root, absolutePath) !== null;
  return Array.from(allowedRoots).find(isAround) ?? null;
}

/** The way from a folder to a path inside it, "" for the folder itself, `null` for one outside. */
export function findWayInside(folder: string, path: string): string | null {
  // Of the system's own kind: what is refused here must not be a different file when it is opened.
  const way = relative(resolve(folder), resolve(path));
  return way.startsWith("..") || isAbsolute(way) ? null : way;
}
