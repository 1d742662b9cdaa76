import type { Dirent, Stats } from "node:fs";
import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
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
  return (await findCreatedAt(path, stat)) ?? 0;
}

/** Gives the status of an entry. */
export type Look = (path: string) => Promise<Stats>;

/** Like `readCreatedAt`, but `null` when there is no such entry. */
async function findCreatedAt(path: string, look: Look): Promise<number | null> {
  try {
    const { birthtimeMs, ctimeMs } = await look(path);
    return birthtimeMs > 0 ? birthtimeMs : ctimeMs;
  } catch (error) {
    return isMissing(error) ? null : 0;
  }
}

/** The notes and folders in a folder, and all below them. Fails when the folder itself can't be read. */
export async function readDirTree(folder: string, look: Look): Promise<StudyTreeNode[]> {
  const nodes = await readNodes(folder);
  const gone = new Set<StudyTreeNode>();
  // For all folders at once: with 16 files under way in each, thousands of promises wait for each other.
  await fanOut(flatten(nodes), async (node) => {
    const createdAt = await findCreatedAt(node.path, look);
    if (createdAt === null) gone.add(node);
    else node.createdAt = createdAt;
  });
  return gone.size === 0 ? nodes : leaveOut(nodes, gone);
}

/** The same without the times at which they were made. */
async function readNodes(folder: string): Promise<StudyTreeNode[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const nodes = await Promise.all(entries.map((entry) => readNode(folder, entry)));
  return nodes.filter((node) => node !== null).sort(compareEntries);
}

/** `null` for what is not in the tree, or has gone since its folder was read. */
function readNode(
  folder: string,
  entry: Dirent,
): StudyTreeNode | null | Promise<StudyTreeNode | null> {
  const { name } = entry;
  if (isIgnoredName(name)) return null;
  const node = { name, path: join(folder, name), createdAt: 0 };
  if (entry.isFile()) return isMarkdownName(name) ? { kind: "file", ...node } : null;
  return entry.isDirectory() ? readFolder(node) : null;
}

/** `null` for one that nobody may read, as the root of a disk has one. */
async function readFolder(node: Omit<StudyTreeNode, "kind">): Promise<StudyTreeNode | null> {
  const children = await readNodes(node.path).catch(() => null);
  return children && { kind: "dir", ...node, children };
}

function flatten(nodes: StudyTreeNode[]): StudyTreeNode[] {
  return nodes.flatMap((node) => [node, ...flatten(node.children ?? [])]);
}

function leaveOut(nodes: StudyTreeNode[], gone: ReadonlySet<StudyTreeNode>): StudyTreeNode[] {
  return nodes
    .filter((node) => !gone.has(node))
    .map((node) => (node.children ? { ...node, children: leaveOut(node.children, gone) } : node));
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
