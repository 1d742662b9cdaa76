import { lstat, readFile, unlink } from "node:fs/promises";
import { dirname, join } from "node:path";
import { isMissing } from "../notes/names";
import { WORKSPACE_DIR } from "../recovery/study-root";

// A study may come from a stranger, and archives keep links: one to the hidden folder of another study
// would have that one's settings and record of sync taken for this one's.

/** Takes away a hidden folder that is a link, and nothing of what it leads to. */
export async function removeLinkedFolder(studyRoot: string): Promise<void> {
  const folder = join(studyRoot, WORKSPACE_DIR);
  const stats = await lstat(folder).catch(() => null);
  if (stats?.isSymbolicLink()) await unlink(folder);
}

/** What a file in a study's hidden folder says, `null` without one. Links count as none, and so do pipes. */
export async function readHiddenFile(path: string): Promise<string | null> {
  try {
    const [folder, file] = await Promise.all([lstat(dirname(path)), lstat(path)]);
    return folder.isDirectory() && file.isFile() ? await readFile(path, "utf8") : null;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
