import { stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import {
  type InstalledPack,
  type MigrationResult,
  NOTES_SCHEMA,
  type RenamedPackFolder,
} from "../../shared/library";
import { isWithin } from "../../shared/paths";
import { safeRelativePath } from "../../shared/safe-relative-path";
import { TOPICS_ROOT_NAME } from "../../shared/topic-names";
import { makeFolder } from "../frame/make-folder";
import { broadcastFileMoved } from "../notes/content-changes";
import { isTaken } from "../notes/names";
import { inTurn } from "../notes/turns";
import { readRecents } from "../recents/recent-studies";
import { moveEntry } from "../study/moves";
import { exists, findInStudy } from "../study/real-places";
import { fetchCatalog } from "./catalog";
import { packPath, removeEmptyDirsUp } from "./pack-notes";
import { inRegistryTurn, readRegistry, writeRegistry } from "./registry";

/** They hold what the person has written, even if a pack went there, too. In lower case. */
const OWN_FOLDERS: ReadonlySet<string> = new Set(
  [TOPICS_ROOT_NAME, "Library", "locations", "recordings", "attachments"].map((name) =>
    name.toLowerCase(),
  ),
);

/**
 * Moves the folders of a study's notes packs to where the catalog wants them now. Without such a pack
 * nobody is asked, and without an answer nothing moves.
 */
export async function migrateFolders(studyRoot: unknown): Promise<MigrationResult> {
  const renamed: RenamedPackFolder[] = [];
  if (typeof studyRoot !== "string" || studyRoot === "") return { renamed };
  const root = resolve(studyRoot);
  await followRenamedStudy(root);
  const folder = await stat(root).catch(() => null);
  const isConcerned = Object.values(readRegistry().packs).some((pack) => isMovable(pack, root));
  if (!folder?.isDirectory() || !isConcerned) return { renamed };

  const catalog = await fetchCatalog().catch(() => null); // the next opening asks again
  if (!catalog) return { renamed };
  const offered = new Map(catalog.packs.map((pack) => [pack.id, pack]));
  await inRegistryTurn(async (packs) => {
    for (const pack of packs) {
      const to = packPath(offered.get(pack.id)?.targetFolder);
      const from = existingRootFor(pack);
      if (!isMovable(pack, root) || to === null || from === null || isWithin(from, to)) continue;
      if (OWN_FOLDERS.has(from.toLowerCase()) || !(await moveFolder(root, from, to))) continue;
      pack.extractedFiles = pack.extractedFiles?.map((path) =>
        path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : path,
      );
      pack.targetFolder = to;
      renamed.push({ packId: pack.id, from, to });
      await writeRegistry(packs); // at once, as a crash must not part a folder from its pack
      await removeEmptyDirsUp(root, dirname(join(root, from)));
    }
  });
  return { renamed };
}

/**
 * Lets a study keep its packs when its folder has got another name. The recent studies know of that until
 * the window writes there that the study is open, which it does after it has asked for this.
 */
async function followRenamedStudy(root: string): Promise<void> {
  const roots = Object.values(readRegistry().packs).flatMap(({ studyRoot }) => studyRoot ?? []);
  if (roots.every((other) => other === root)) return;
  const formerRoot = (await readRecents()).find(({ path }) => path === root)?.formerPath;
  // Another study may have been made under the old name since.
  if (formerRoot === undefined || !roots.includes(formerRoot) || (await exists(formerRoot))) return;
  await inRegistryTurn(async (packs) => {
    for (const pack of packs) if (pack.studyRoot === formerRoot) pack.studyRoot = root;
    await writeRegistry(packs);
  });
}

/** Whether a pack has brought notes into this study. */
function isMovable({ schema, studyRoot, extractedFiles }: InstalledPack, root: string): boolean {
  return (
    schema === NOTES_SCHEMA &&
    typeof studyRoot === "string" &&
    resolve(studyRoot) === root &&
    (extractedFiles?.length ?? 0) > 0
  );
}

/** The folder that a pack's notes went to; `null` when they went to none of their own. */
function existingRootFor({ targetFolder, extractedFiles = [] }: InstalledPack): string | null {
  return safeRelativePath(targetFolder) ?? (commonPathPrefix(extractedFiles) || null);
}

/** The folder that holds all of the paths, as deep as possible; "" when there is none. */
function commonPathPrefix(paths: readonly string[]): string {
  const [first = [], ...others] = paths.map((path) => path.split("/"));
  const folders = first.slice(0, -1);
  const end = folders.findIndex((name, i) => others.some((other) => other[i] !== name));
  return (end < 0 ? folders : folders.slice(0, end)).join("/");
}

/** Returns whether the folder has moved. The windows hear of it before any other news of the two. */
async function moveFolder(root: string, from: string, to: string): Promise<boolean> {
  const [oldPath, newPath] = await Promise.all([findInStudy(root, from), findInStudy(root, to)]);
  if (oldPath === null || newPath === null) return false;
  return inTurn([oldPath, newPath], async () => {
    if (!(await exists(oldPath)) || (await isTaken(newPath, oldPath))) return false;
    try {
      await makeFolder(dirname(newPath));
      await moveEntry(oldPath, newPath);
    } catch (error) {
      console.error(`[library] ${from} could not be moved to ${to}`, error);
      return false;
    }
    broadcastFileMoved(oldPath, newPath);
    return true;
  });
}
