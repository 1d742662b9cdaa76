import { createReadStream } from "node:fs";
import { lstat, unlink } from "node:fs/promises";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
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
    // In pieces, as Node.js doesn't tell the program's end of a file that is read whole.
    return folder.isDirectory() && file.isFile() ? await text(createReadStream(path)) : null;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
