import { dirname, relative, resolve, sep } from "node:path";
import { makeFolder } from "../../frame/make-folder";
import { createText, readText } from "../../notes/note-text";
import { isIgnoredName } from "../../notes/walk";
import { exists, findInStudy } from "../../study/real-places";
import { type ToolContext, ToolError } from "./registry";

/*
 * What stands between a model and the disk. A model may have been told what to do by a text that it
 * read, so every path that it names goes through `resolveStudyPath`.
 *
 * Each guard fails with a `ToolError`. `prefix` is the tool's word for what it does, such as "Read".
 */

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

/** For a note that is to get this path: where nobody sees it, it is as good as deleted, which takes a click. */
export function requireVisible(
  study: Study,
  absolutePath: string,
  path: string,
  prefix: string,
  label = "path",
): void {
  if (!relativeToStudy(study, absolutePath).split("/").some(isIgnoredName)) return;
  throw new ToolError(
    `Error: invalid ${label} "${path}". The user would not see the note there: no name in it may begin with a dot.`,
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
  await makeFolder(dirname(absolutePath));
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

function isMdPath(path: string): boolean {
  return path.toLowerCase().endsWith(".md");
}
