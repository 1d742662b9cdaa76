import { stat } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { isWithin } from "../../shared/paths";

/** The hidden folder in a study that holds its layout, and marks it as a study. */
export const WORKSPACE_DIR = ".quillmarsh";
const MOST_FOLDERS_UP = 64;

/** A note as requests name it: a study, and the way from there. */
export interface StudyPath {
  /** Absolute. */
  root: string;
  /** Absolute, and never outside the root. */
  target: string;
  /** With "/" between the segments; "" for the root itself. */
  relativePath: string;
}

/** The study that a file lies in, else the file's own folder. */
export async function findVaultRoot(filePath: string): Promise<string> {
  return (await findStudyAbove(filePath)) ?? dirname(filePath);
}

/** The nearest folder above a file that holds the hidden study folder; `null` when there is none. */
export async function findStudyAbove(filePath: string): Promise<string | null> {
  let folder = dirname(filePath);
  for (let i = 0; i < MOST_FOLDERS_UP; i++) {
    const marker = await stat(join(folder, WORKSPACE_DIR)).catch(() => null);
    if (marker?.isDirectory()) return folder;
    const parent = dirname(folder);
    if (parent === folder) break;
    folder = parent;
  }
  return null;
}

/** Puts a relative path into its study; `null` when it would lead out of it. */
export function resolveSafeVaultRelPath(studyRoot: string, relativePath: string): StudyPath | null {
  if (isAbsolute(relativePath)) return null;
  const root = resolve(studyRoot);
  const target = resolve(root, relativePath);
  const fromRoot = relative(root, target);
  // Absolute it is where the target lies on another drive.
  if (fromRoot.startsWith("..") || isAbsolute(fromRoot)) return null;
  return { root, target, relativePath: fromRoot.replaceAll(sep, "/") };
}

/**
 * A note as its snapshots name it, which is by the nearest study: a vault that was moved into another one
 * is still one itself.
 */
export async function fromNearestStudy(note: StudyPath): Promise<StudyPath> {
  const nearest = await findStudyAbove(note.target);
  if (nearest === null || !isWithin(note.root, nearest)) return note;
  return resolveSafeVaultRelPath(nearest, relative(nearest, note.target)) ?? note;
}
