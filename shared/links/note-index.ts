import { BOOKS } from "../bible/books";
import { createBibleRefParser, readReference } from "../bible/references";
import { relativePath, stripMarkdownExt, toFileName, toSlashes } from "../paths";
import type { StudyTreeNode } from "../study";

/** The files of a study, to be found by what links call them. */
export interface NoteIndex {
  files: StudyTreeNode[];
  rootPath: string;
  /** By the way from the root, "/" between and in the normal form NFC; notes also without ".md". */
  byRelativePath: Map<string, StudyTreeNode>;
  /** By name, in NFC, lower case and without ".md"; files of one name in the order of `files`. */
  byBasename: Map<string, StudyTreeNode[]>;
}

/** Every note of a study's tree, in the tree's order. */
export function flattenStudyFiles(root: StudyTreeNode): StudyTreeNode[] {
  return (root.children ?? []).flatMap((node) =>
    node.kind === "file" ? node : flattenStudyFiles(node),
  );
}

/** The maps are made when someone looks a file up: the window has a new index at each new note. */
export function buildIndex(rootPath: string, files: StudyTreeNode[]): NoteIndex {
  let byRelativePath: Map<string, StudyTreeNode> | undefined;
  let byBasename: Map<string, StudyTreeNode[]> | undefined;
  return {
    files,
    rootPath,
    get byRelativePath() {
      byRelativePath ??= mapPaths(rootPath, files);
      return byRelativePath;
    },
    get byBasename() {
      byBasename ??= mapNames(files);
      return byBasename;
    },
  };
}

function mapPaths(rootPath: string, files: StudyTreeNode[]): Map<string, StudyTreeNode> {
  const byRelativePath = new Map<string, StudyTreeNode>();
  for (const file of files) {
    const path = pathInStudy(rootPath, file.path);
    byRelativePath.set(path, file);
    const shortPath = stripMarkdownExt(path);
    if (!byRelativePath.has(shortPath)) byRelativePath.set(shortPath, file);
  }
  return byRelativePath;
}

function mapNames(files: StudyTreeNode[]): Map<string, StudyTreeNode[]> {
  const byBasename = new Map<string, StudyTreeNode[]>();
  for (const file of files) {
    const name = comparable(stripMarkdownExt(file.name)).toLowerCase();
    const namesakes = byBasename.get(name);
    if (namesakes) namesakes.push(file);
    else byBasename.set(name, [file]);
  }
  return byBasename;
}

const parser = createBibleRefParser(BOOKS);

/**
 * The file that a link names: by its path from the root, else by its name alone in any letter case, else by its
 * title, which may have signs that no file's name holds. Of several with this name it is the one nearest to the
 * note that holds the link, the first of the tree among equals.
 */
export function resolveLink(
  target: string,
  sourcePath: string,
  { rootPath, byRelativePath, byBasename }: NoteIndex,
): StudyTreeNode | null {
  const path = comparable(stripMarkdownExt(target.trim()));
  if (path === "") return null;
  const exact = byRelativePath.get(path) ?? byRelativePath.get(`${path}.md`);
  if (exact) return exact;

  const name = path.slice(path.lastIndexOf("/") + 1).toLowerCase();
  const title = toFileName(path).toLowerCase();
  // "Isaiah 5:3" is that verse, and no note "Isaiah 5.3".
  const isTitle = () => !readReference(path, parser)?.verse;
  const namesakes = byBasename.get(name) ?? byBasename.get(title)?.filter(isTitle) ?? [];
  if (namesakes.length <= 1) return namesakes[0] ?? null;
  const source = pathInStudy(rootPath, sourcePath);
  const nearness = namesakes.map((file) =>
    sharedPrefixLength(source, pathInStudy(rootPath, file.path)),
  );
  return namesakes[nearness.indexOf(Math.max(...nearness))] ?? null;
}

/** How many segments two paths have in common from their beginning, file names included. */
function sharedPrefixLength(a: string, b: string): number {
  const others = b.split("/");
  const segments = a.split("/");
  const end = segments.findIndex((segment, i) => segment !== others[i]);
  return end < 0 ? segments.length : end;
}

/** Paths are compared like this, as systems differ in their separators and in how they store "é". */
function comparable(path: string): string {
  return toSlashes(path).normalize("NFC");
}

function pathInStudy(rootPath: string, path: string): string {
  return comparable(relativePath(rootPath, path) ?? path);
}
