import { constants } from "node:fs";
import { copyFile, mkdir } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import { extensionOf, sanitizeFilename } from "../../shared/paths";
import type { FoundText, SaveOrigin } from "../../shared/saves";
import type { FileReadResult } from "../../shared/study";
import { findAllowedRoot } from "../assets/allowed-roots";
import { fitFileName } from "../frame/atomic-write";
import { fanOut } from "../frame/fan-out";
import { makeFolder } from "../frame/make-folder";
import { readWhileRunning } from "../frame/quitting";
import { desktop } from "../host/types";
import { announceMove, announceSave } from "../notes/content-changes";
import {
  asListed,
  assertPossibleName,
  cleanNewName,
  createUnderFreeName,
  exists,
  fitFolderName,
  isMissing,
  isTaken,
  numberedNames,
} from "../notes/names";
import { createText, handToDisk, readText, writeText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { notifyWrite } from "../recovery/snapshots";
import { findStudyAbove, findVaultRoot } from "../recovery/study-root";
import { followMoves, moveEntry } from "./moves";
import { saveText } from "./saving";

export function readFile(absolutePath: string): Promise<string> {
  return inTurn(absolutePath, () => readText(absolutePath));
}

/** Reads many notes at once, in their order. What can't be read has no content. */
export async function readFiles(paths: unknown[]): Promise<FileReadResult[]> {
  return fanOut(paths, async (path) => {
    if (typeof path !== "string" || path === "") return { path: String(path), content: null };
    return { path, content: await readWhileRunning(() => readFile(path)).catch(() => null) };
  });
}

/**
 * Saves a note, tells the other windows, and offers its texts for recovery. With its origin it replaces
 * nothing else: when the file says something else by now, nothing is written, and the answer tells what
 * is there.
 */
export function writeFile(
  absolutePath: string,
  text: string,
  origin?: SaveOrigin,
): Promise<FoundText | undefined> {
  return inTurn(absolutePath, async () => {
    const replaced = origin
      ? await saveText(absolutePath, text, origin)
      : await writeText(absolutePath, text);
    if (typeof replaced !== "string") return replaced; // something else is there
    announceSave(absolutePath);
    handToDisk(absolutePath);
    const studyRoot = await findVaultRoot(absolutePath);
    const relativePath = relative(studyRoot, absolutePath).replaceAll(sep, "/");
    notifyWrite(studyRoot, relativePath, text, replaced);
  });
}

/** Makes a note that is named for today, such as "March 5, 2026.md". */
export function createNote(parentDir: string, text = ""): Promise<string> {
  const name = new Date().toLocaleDateString("en-US", { dateStyle: "long" });
  return createNoteSeeded(parentDir, name, text);
}

/** Makes a note with a text, under the proposed name or one close to it. */
export async function createNoteSeeded(
  parentDir: string,
  baseName: string,
  body: string,
): Promise<string> {
  const name = cleanNewName(baseName) || "Untitled";
  assertPossibleName(name);
  const folder = await provideFolder(parentDir);
  const names = numberedNames(name, ".md");
  const path = await createListed(folder, names, (path) =>
    inTurn(path, () => createText(path, body)),
  );
  if (path === null) throw new Error("Could not find an available name");
  return path;
}

/** Makes a folder where it is missing, and hands it back as its study lists it. */
async function provideFolder(path: string): Promise<string> {
  // One that was opened just now isn't marked as a study yet.
  const study = (await findStudyAbove(join(path, "note.md"))) ?? findAllowedRoot(path);
  // A second one with the old name would hide that the study has got another.
  if (study !== null && !(await exists(study))) throw new Error("This study’s folder has gone.");
  const folder = await asListed(path, study ?? undefined);
  await makeFolder(folder);
  return folder;
}

/**
 * As `createUnderFreeName`, but a name is taken, too, when a file has it whose accents are stored in another
 * way. The path is the one that the folder lists.
 */
async function createListed(
  folder: string,
  names: Iterable<string>,
  create: (path: string) => Promise<unknown>,
): Promise<string | null> {
  const path = await createUnderFreeName(folder, names, async (path) => {
    if ((await asListed(path, folder)) === path) return create(path);
    throw Object.assign(new Error("A file with that name already exists"), { code: "EEXIST" });
  });
  return path && asListed(path, folder);
}

/** Makes a note or canvas at the path, or beside it under a numbered name. */
export async function createNoteAtPath(absolutePath: string, text = ""): Promise<string> {
  const name = basename(absolutePath);
  if (name.startsWith(".")) throw new Error("Name cannot start with a dot");
  assertPossibleName(name);
  const folder = await provideFolder(dirname(absolutePath));
  const path = await createListed(folder, numberedNames(...splitName(name)), (path) =>
    inTurn(path, () => createText(path, text)),
  );
  if (path === null) throw new Error("Could not find an available filename");
  return path;
}

export async function createFolder(parentDir: string): Promise<string> {
  const names = numberedNames("Untitled", "");
  const path = await createListed(parentDir, names, (path) => mkdir(path));
  if (path === null) throw new Error("Could not find an available name");
  return path;
}

/** Copies a file beside itself: "Sermon.md" becomes "Sermon 1.md". */
export async function duplicateFile(absolutePath: string): Promise<string> {
  const names = numberedNames(...splitName(basename(absolutePath)), { first: 1 });
  const path = await createListed(dirname(absolutePath), names, (path) =>
    inTurn([absolutePath, path], () => copyFile(absolutePath, path, constants.COPYFILE_EXCL)),
  );
  if (path === null) throw new Error("Could not find an available filename for duplicate");
  return path;
}

/** Renames a note or folder in its place and hands back the new path. */
export async function renameFile(oldPath: string, newName: string): Promise<string> {
  const typedName = newName.trim();
  if (typedName === "") throw new Error("Name cannot be empty");
  if (typedName.startsWith(".")) throw new Error("Name cannot start with a dot");
  if (typedName !== sanitizeFilename(typedName)) {
    throw new Error("Name contains invalid characters");
  }
  assertPossibleName(typedName);

  const name = fitFolderName(keepExtension(typedName, oldPath));
  try {
    return await renameEntry(oldPath, name);
  } catch (error) {
    // A closing window may ask for two names at once, and knows only the path before both.
    const path = followMoves(oldPath);
    if (!isMissing(error) || path === oldPath) throw error;
    return renameEntry(path, name);
  }
}

async function renameEntry(oldPath: string, name: string): Promise<string> {
  const newPath = join(dirname(oldPath), name);
  if (newPath === oldPath) return oldPath;
  return inTurn([oldPath, newPath], async () => {
    const namesake = await asListed(newPath, dirname(newPath));
    if (await isTaken(namesake, oldPath)) throw new Error("A file with that name already exists");
    return moveAsAsked(oldPath, newPath);
  });
}

/**
 * Moves an entry as a step of its turn, and hands back its path as the new folder lists it. The window that has
 * asked hears of it with the answer, the others at once.
 */
export async function moveAsAsked(from: string, to: string): Promise<string> {
  await moveEntry(from, to);
  const listed = await asListed(to, dirname(to));
  announceMove(from, listed);
  return listed;
}

/** Moves a note or folder to the system's trash. */
export function deleteFile(absolutePath: string): Promise<void> {
  return inTurn(absolutePath, () => desktop().moveToTrash(absolutePath));
}

function splitName(name: string): [base: string, extension: string] {
  const extension = extensionOf(name);
  return [name.slice(0, name.length - extension.length), extension];
}

/** The name is cut to what a file system takes. */
function keepExtension(newName: string, oldPath: string): string {
  const extension = extensionOf(basename(oldPath));
  const hasExtension = newName.toLowerCase().endsWith(extension.toLowerCase());
  const end = newName.length - (hasExtension ? extension.length : 0);
  return fitFileName(newName.slice(0, end), newName.slice(end) || extension);
}
