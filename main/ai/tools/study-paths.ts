import { realpath } from "node:fs";
import { lstat, mkdir } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { promisify } from "node:util";
import { createText, readText } from "../../study/note-text";
import { type ToolContext, ToolError } from "./registry";

/*
 * What stands between a model and the disk. A model may have been told what to do by a text that it
 * read, so every path that it names goes through `resolveStudyPath`.
 *
 * Each guard fails with a `ToolError`. `prefix` is the tool's word for what it does, such as "Read".
 */

/** Its namesake in "node:fs/promises" asks the system, which can't tell on some drives. */
const findRealPath = promisify(realpath);

type Study = Pick<ToolContext, "studyRoot">;

/**
 * The absolute path of what a model calls by a path relative to the study. It lies in the study on
 * the disk too: a study that came from elsewhere may hold a link that leads out of it.
 */
export async function resolveStudyPath(
  study: Study,
  path: unknown,
  prefix: string,
  label = "path",
): Promise<string> {
  const absolutePath = await findInStudy(study.studyRoot, path);
  if (absolutePath !== null) return absolutePath;
  const advice =
    label === "path"
      ? 'Use a path relative to the study root, e.g. "Topics/Faith.md".'
      : "Use a .md path relative to the study root.";
  throw new ToolError(
    `Error: invalid ${label} "${path}". ${advice}`,
    `${prefix} failed: invalid ${label}`,
  );
}

/** The same for a preview, which goes without what it can't have: `null` in place of a failure. */
export function safeJoinForPreview(study: Study, path: unknown): Promise<string | null> {
  return findInStudy(study.studyRoot, path);
}

export function requireMdPathStrict(path: string, prefix: string, verb: string): void {
  if (isMdPath(path)) return;
  throw new ToolError(
    `Error: only .md files can be ${verb}. Got "${path}".`,
    `${prefix} failed: not a markdown file`,
  );
}

export function requireMdPathLenient(path: string, prefix: string, label = "path"): void {
  if (isMdPath(path)) return;
  throw new ToolError(
    `Error: invalid ${label} "${path}". Use a .md path relative to the study root.`,
    `${prefix} failed: invalid ${label}`,
  );
}

export async function requireFileExists(
  absolutePath: string,
  path: string,
  prefix: string,
  message = `Error: "${path}" does not exist.`,
): Promise<void> {
  if (await exists(absolutePath)) return;
  throw new ToolError(message, `${prefix} failed: not found`);
}

export async function requireFileMissing(
  absolutePath: string,
  path: string,
  prefix: string,
  reason: "create" | "rename" = "create",
): Promise<void> {
  if (!(await exists(absolutePath))) return;
  const taken = `Error: a note already exists at "${path}".`;
  throw reason === "create"
    ? new ToolError(
        `${taken} Use edit_note to modify it, or pick a different path.`,
        `${prefix} failed: already exists at ${path}`,
      )
    : new ToolError(`${taken} Pick a different new_path.`, `${prefix} failed: target exists`);
}

/** Belongs into the note's turn. */
export async function readNoteFile(
  absolutePath: string,
  path: string,
  prefix: string,
): Promise<string> {
  try {
    return await readText(absolutePath);
  } catch (error) {
    throw diskFailure("reading", path, prefix, error);
  }
}

/**
 * Makes a new note, and its folders if they are missing. In its turn too. What has come into being at
 * its path since that was found free stays as it is.
 */
export async function createNoteFile(absolutePath: string, text: string): Promise<void> {
  await mkdir(dirname(absolutePath), { recursive: true });
  await createText(absolutePath, text);
}

/** A step on the disk has failed. `doing` says which, such as "reading". */
export function diskFailure(
  doing: string,
  path: string,
  prefix: string,
  error: unknown,
): ToolError {
  const { message } = error as Error;
  return new ToolError(`Error ${doing} "${path}": ${message}`, `${prefix} failed: ${path}`);
}

/** How a model calls what lies at an absolute path. */
export function relativeToStudy({ studyRoot }: Study, absolutePath: string): string {
  return relative(resolve(studyRoot), absolutePath).replaceAll(sep, "/");
}

/** `null` for what is no path inside the study. */
async function findInStudy(studyRoot: string, path: unknown): Promise<string | null> {
  if (typeof path !== "string" || path === "" || isAbsolute(path) || path.includes("\0")) {
    return null;
  }
  const root = resolve(studyRoot);
  const absolutePath = join(root, path);
  if (!isInside(root, absolutePath)) return null;
  const [realRoot, realPath] = await Promise.all([
    findRealPlace(root),
    findRealPlace(absolutePath),
  ]);
  const isReallyInside = realRoot !== null && realPath !== null && isInside(realRoot, realPath);
  return isReallyInside ? absolutePath : null;
}

function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/**
 * Where a path leads with all links followed. What does not exist yet counts as lying in its nearest
 * folder that does. `null` when that can't be told, as of a link to nothing: a write would follow it.
 */
async function findRealPlace(path: string): Promise<string | null> {
  try {
    return await findRealPath(path);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    const isMissing = (code === "ENOENT" || code === "ENOTDIR") && !(await exists(path));
    return isMissing && dirname(path) !== path ? findRealPlace(dirname(path)) : null;
  }
}

/** Whether there is anything at a path, a link to nothing included. */
async function exists(path: string): Promise<boolean> {
  const stats = await lstat(path).catch(() => null);
  return stats !== null;
}

function isMdPath(path: string): boolean {
  return path.toLowerCase().endsWith(".md");
}
