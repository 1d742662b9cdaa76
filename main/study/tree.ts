import { lstat } from "node:fs/promises";
import { basename, isCanvasName } from "../../shared/paths";
import type { StudyTreeNode } from "../../shared/study";
import { fanOut } from "../frame/fan-out";
import { lookFirst } from "../frame/first-look";
import { makeQuickLook } from "../frame/quick-files";
import { explainRefusal } from "../frame/refused-folders";
import { collectFiles, readCreatedAt, readDirTree } from "../notes/walk";
import { removeLinkedFolder } from "./hidden-folder";
import { isActiveStudyRoot } from "./tree-watcher";

const canvasCollator = new Intl.Collator(undefined, { sensitivity: "base", numeric: true });

/** The whole study as the window shows it: folders and notes. Each opening begins with this. */
export async function listFiles(rootPath: string): Promise<StudyTreeNode> {
  await lookFirst(rootPath);
  await removeLinkedFolder(rootPath);
  // While it is open its disk may fall silent: nothing else would go on if the main thread waited for it.
  const look = isActiveStudyRoot(rootPath) ? lstat : makeQuickLook();
  const [children, createdAt] = await Promise.all([
    readDirTree(rootPath, look),
    readCreatedAt(rootPath),
  ]).catch((error) => {
    throw explainRefusal(error, rootPath);
  });
  return { kind: "dir", name: basename(rootPath), path: rootPath, createdAt, children };
}

/** All canvases of a study by name, however deep they lie. */
export async function listCanvases(rootPath: string): Promise<StudyTreeNode[]> {
  const canvases = await collectFiles(rootPath, ({ name }) => isCanvasName(name));
  const nodes = await fanOut(canvases, async ({ abs, name }) => ({
    kind: "file" as const,
    name,
    path: abs,
    createdAt: await readCreatedAt(abs),
  }));
  return nodes.sort((a, b) => canvasCollator.compare(a.name, b.name));
}
