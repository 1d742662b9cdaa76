import { access } from "node:fs/promises";
import { join } from "node:path";
import { dirname, isMarkdownName, isWithin, relativePath } from "../../shared/paths";
import type { PersistedWorkspace } from "../../shared/study";
import { fanOut } from "../frame/fan-out";
import { asListed, exists } from "../notes/names";
import { inTurn } from "../notes/turns";
import { followMoves } from "./moves";

/** Of any system, as a study may come from another one. */
const ABSOLUTE_PATH_RE = /^(?:[A-Za-z]:)?[\\/]/;
/** Begins the tab of a folder, whose path follows encoded. */
const FOLDER_TAB = "folder://";

/**
 * The layout with tabs that lead into its study. They are saved with their absolute paths, so once a
 * study's folder is renamed, copied or brought from another machine, they lead elsewhere: in a copy
 * the person would write into the notes of the original.
 */
export async function followMovedStudy(
  layout: PersistedWorkspace,
  studyRoot: string,
): Promise<PersistedWorkspace> {
  const foreignPaths = new Set<string>();
  mapPaths(layout, (path) => {
    if (!isWithin(studyRoot, path)) foreignPaths.add(path);
    return path;
  });
  const found = await fanOut([...foreignPaths], (path) => findFormerRoot(path, studyRoot));
  // The shortest first: a note that has gone may have a namesake higher up in the study.
  const formerRoots = found.filter((root) => root !== null).sort((a, b) => a.length - b.length);

  return mapPaths(layout, (path) => {
    if (!foreignPaths.has(path)) return path;
    const formerRoot = formerRoots.find((root) => isWithin(root, path));
    if (formerRoot === undefined) return path;
    return join(studyRoot, relativePath(formerRoot, path) ?? "");
  });
}

/**
 * The layout with its notes under the names that they have by now: a window that closes doesn't hear
 * any more that one was renamed.
 */
export async function followRenamedNotes<Layout extends object>(layout: Layout): Promise<Layout> {
  const notes = new Set<string>();
  mapPaths(layout, (path) => {
    if (isMarkdownName(path)) notes.add(path);
    return path;
  });
  const newPaths = new Map<string, string>();
  await fanOut([...notes], (path) =>
    inTurn(path, async () => {
      const isThere = await exists(path).catch(() => true); // nobody knows: it keeps its name
      if (!isThere) newPaths.set(path, followMoves(path));
    }),
  );
  return mapPaths(layout, (path) => newPaths.get(path) ?? path);
}

/** The layout with its study's files as their folders list them: else one note would have two tabs. */
export async function nameAsListed(
  layout: PersistedWorkspace,
  studyRoot: string,
): Promise<PersistedWorkspace> {
  const paths = new Set<string>();
  mapPaths(layout, (path) => {
    if (isWithin(studyRoot, path)) paths.add(path);
    return path;
  });
  const listings = new Map();
  const listed = new Map<string, string>();
  await fanOut([...paths], async (path) => {
    listed.set(path, await asListed(path, studyRoot, listings));
  });
  return mapPaths(layout, (path) => listed.get(path) ?? path);
}

/** The highest folder from which the way to the path leads to something in the study, too. */
async function findFormerRoot(path: string, studyRoot: string): Promise<string | null> {
  let formerRoot: string | null = null;
  let folder = path;
  while (folder !== dirname(folder)) {
    folder = dirname(folder);
    const namesake = join(studyRoot, relativePath(folder, path) ?? "");
    const isThere = await access(namesake).then(
      () => true,
      () => false,
    );
    if (isThere) formerRoot = folder;
  }
  return formerRoot;
}

/** Replaces every path in a layout, wherever it stands: in tabs, pins and the history. Doubles become one. */
function mapPaths<Layout extends object>(
  layout: Layout,
  pathAfter: (path: string) => string,
): Layout {
  return JSON.parse(JSON.stringify(layout), (_key, value) => {
    if (Array.isArray(value)) return value.every(isString) ? Array.from(new Set(value)) : value;
    if (typeof value !== "string") return value;
    if (ABSOLUTE_PATH_RE.test(value)) return pathAfter(value);
    if (!value.startsWith(FOLDER_TAB)) return value;
    try {
      const folder = decodeURIComponent(value.slice(FOLDER_TAB.length));
      return FOLDER_TAB + encodeURIComponent(pathAfter(folder));
    } catch {
      return value; // broken escapes
    }
  });
}

function isString(value: unknown): value is string {
  return typeof value === "string";
}
