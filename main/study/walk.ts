import { type Dirent, stat } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { extensionOf, isMarkdownName } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";
import { fanOut } from "../frame/fan-out";
import { isMissing } from "./names";

/** One file that a walk has found. */
export interface WalkEntry {
  /** The file's absolute path. */
  abs: string;
  /** Its path relative to the walk's root, with "/" between the segments on every system. */
  rel: string;
  name: string;
  /** In lower case and with its dot; empty when the name has none. */
  ext: string;
}

interface WalkOptions {
  /**
   * Says what to skip, in place of `isIgnoredName`. `folder` leads from the root to where the entry
   * lies, such as "Topics/"; it is empty for the root.
   */
  isIgnored?: (name: string, folder: string) => boolean;
}

const collator = new Intl.Collator();

/** Takes half the time of the function in `node:fs/promises`, which counts for 5,000 notes. */
const readStats = promisify(stat);

/** Whether listings, walks and the watcher leave out an entry of this name. */
export function isIgnoredName(name: string): boolean {
  return name.startsWith(".") || name === "node_modules";
}

/** The order of a study's tree: folders first, then by name as a reader would sort it. */
export function compareEntries(
  a: Pick<StudyTreeNode, "kind" | "name">,
  b: Pick<StudyTreeNode, "kind" | "name">,
): number {
  if (a.kind !== b.kind) return a.kind === "dir" ? -1 : 1;
  // Two names may look the same, their "é" being stored in two ways.
  return collator.compare(a.name, b.name) || compareCodeUnits(a.name, b.name);
}

function compareCodeUnits(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** When an entry was made, in milliseconds since the epoch; 0 when that can't be read. */
export async function readCreatedAt(path: string): Promise<number> {
  return (await findCreatedAt(path)) ?? 0;
}

/** Like `readCreatedAt`, but `null` when there is no such entry. */
async function findCreatedAt(path: string): Promise<number | null> {
  try {
    const { birthtimeMs, ctimeMs } = await readStats(path);
    return birthtimeMs > 0 ? birthtimeMs : ctimeMs;
  } catch (error) {
    return isMissing(error) ? null : 0;
  }
}

/** The notes and folders in a folder, and all below them. Fails when any of it can't be read. */
export async function readDirTree(folder: string): Promise<StudyTreeNode[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const nodes = await fanOut(entries, (entry) => readNode(folder, entry));
  return nodes.filter((node) => node !== null).sort(compareEntries);
}

/** `null` for what is not in the tree, or has gone since its folder was read. */
async function readNode(folder: string, entry: Dirent): Promise<StudyTreeNode | null> {
  const { name } = entry;
  const path = join(folder, name);
  if (isIgnoredName(name)) return null;
  if (entry.isFile() && isMarkdownName(name)) {
    const createdAt = await findCreatedAt(path);
    return createdAt === null ? null : { kind: "file", name, path, createdAt };
  }
  if (!entry.isDirectory()) return null;
  try {
    const [children, createdAt] = await Promise.all([readDirTree(path), readCreatedAt(path)]);
    return { kind: "dir", name, path, createdAt, children };
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}

/** The files that pass a test, however deep, in the order of the disk. Links are not followed. */
export async function collectFiles(
  root: string,
  isWanted: (entry: WalkEntry) => boolean,
  { isIgnored = isIgnoredName }: WalkOptions = {},
): Promise<WalkEntry[]> {
  /** A folder that can't be read has none. `way` leads to it from the root. */
  async function walk(folder: string, way: string): Promise<WalkEntry[]> {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const found: (WalkEntry | Promise<WalkEntry[]>)[] = [];
    for (const entry of entries) {
      const { name } = entry;
      if (isIgnored(name, way)) continue;
      const abs = join(folder, name);
      const rel = way + name;
      if (entry.isDirectory()) {
        found.push(walk(abs, `${rel}/`));
      } else if (entry.isFile()) {
        const file = { abs, rel, name, ext: extensionOf(name).toLowerCase() };
        if (isWanted(file)) found.push(file);
      }
    }
    return (await Promise.all(found)).flat();
  }
  return walk(root, "");
}

/** The absolute paths of all notes below a folder, in the order of the walk. */
export async function walkMarkdownFiles(root: string): Promise<string[]> {
  const notes = await collectFiles(root, ({ name }) => isMarkdownName(name));
  return notes.map(({ abs }) => abs);
}
