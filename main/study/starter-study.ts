import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { StarterStudyResult } from "../../shared/study";
import { appFolders, documentsFolder } from "../frame/folders";
import { makeFolder } from "../frame/make-folder";
import { explainRefusal } from "../frame/refused-folders";
import { createUnderFreeName, numberedNames } from "../notes/names";

const STARTER_STUDY_DIR_NAME = "Quillmarsh Starter Study";
const STARTER_START_FILE = "Start Here.md";

/** Puts a fresh copy of the starter study into the person's documents. */
export async function createStarterStudy(): Promise<StarterStudyResult> {
  const source = join(appFolders().resources, "starter-study");
  const stats = await stat(source).catch(() => null);
  if (!stats?.isDirectory()) {
    throw new Error("Starter study files were not found in the app resources.");
  }
  const documents = await documentsFolder();
  return createStarterStudyFromSource(source, documents).catch((error) => {
    throw explainRefusal(error, documents);
  });
}

/** The whole copy, or after a failure nothing. */
async function createStarterStudyFromSource(
  source: string,
  parent: string,
): Promise<StarterStudyResult> {
  await makeFolder(parent);
  const names = numberedNames(STARTER_STUDY_DIR_NAME, "");
  const rootPath = await createUnderFreeName(parent, names, (path) => mkdir(path));
  if (rootPath === null) throw new Error("Could not find an available starter study folder.");
  try {
    await copyDirectoryExclusive(source, rootPath);
    const startFilePath = join(rootPath, STARTER_START_FILE);
    await stat(startFilePath);
    return { rootPath, startFilePath };
  } catch (error) {
    await rm(rootPath, { recursive: true, force: true }).catch(() => {}); // the first failure is the one to report
    throw error;
  }
}

/** Copies files and folders into an existing folder, and replaces nothing there. */
async function copyDirectoryExclusive(source: string, target: string): Promise<void> {
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const from = join(source, entry.name);
    const to = join(target, entry.name);
    if (entry.isDirectory()) {
      await mkdir(to);
      await copyDirectoryExclusive(from, to);
    } else if (entry.isFile()) {
      // Not `copyFile`: installed files may be read-only, and their copies would be too.
      await writeFile(to, await readFile(from), { flag: "wx" });
    }
  }
}
