import { constants } from "node:fs";
import {
  copyFile,
  type FileHandle,
  lstat,
  open,
  readdir,
  realpath,
  rename,
  rm,
  rmdir,
  stat,
  unlink,
  writeFile,
} from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { dirname, join, resolve } from "node:path";
import { buffer } from "node:stream/consumers";
import { safeRelativePath } from "../../shared/safe-relative-path";
import type {
  GrowingFileRef,
  KeepGrowingFileRequest,
  LeftRecording,
  WriteGrowingFileRequest,
} from "../../shared/study";
import { makeFolder } from "../frame/make-folder";
import { refuse } from "../frame/page-server";
import { desktop } from "../host/types";
import { exists } from "../notes/names";
import { inTurn } from "../notes/turns";
import { readRecents } from "../recents/recent-studies";
import { WORKSPACE_DIR } from "../recovery/study-root";
import { createAttachment } from "./attachments";

/*
 * A recording, or a large file that is dropped into a note, arrives in pieces. Until all of it is there
 * it lies in the study's hidden folder, each in a folder of its own.
 */

const GROWING_FOLDER = "growing";
/** A recording that grows is heard of each second. */
const SILENCE_MS = 10_000;

interface GrowingFile {
  lastHeardAt: number;
  /** Where it has its place, or is about to. */
  kept: Promise<{ relPath: string }> | null;
}

/** Those that this run of the program has heard of, by their paths. */
const growingFiles = new Map<string, GrowingFile>();

/**
 * Writes at a position and cuts off what lay behind it: a write that has failed may have left a part of
 * its bytes, and comes again.
 */
export async function writeGrowingFile(asked: WriteGrowingFileRequest): Promise<void> {
  const request = await followStudy(asked, asked.position > 0);
  const { position, bytes, id } = request;
  const path = findPath(request);
  if (!(bytes instanceof Uint8Array)) throw new Error("bytes must be a Uint8Array");
  if (!Number.isSafeInteger(position) || position < 0) throw new Error("position is required");
  if (hearOf(path).kept) throw new Error("This file has its place already");
  await inTurn(path, async () => {
    if (position === 0) await makeFolder(dirname(path));
    const create = position === 0 ? constants.O_CREAT : 0;
    const file = await open(path, constants.O_WRONLY | create);
    try {
      if ((await file.stat()).size < position) throw new Error("A part of this file is missing");
      await file.truncate(position);
      await writeAll(file, bytes, position);
      // A copy can be made again if the machine gives up. A sermon can't.
      if (!isCopy(id)) await file.datasync();
    } finally {
      await file.close();
    }
  });
}

/**
 * Somebody may rename the study's folder while a sermon is recorded in it. As a new one may have the old name
 * by then, the file itself tells where it is, once it is begun.
 */
async function followStudy<Ref extends GrowingFileRef>(ref: Ref, isBegun = true): Promise<Ref> {
  const path = findPath(ref);
  if (growingFiles.get(path)?.kept || (await exists(isBegun ? path : ref.studyPath))) return ref;
  const recents = await readRecents();
  const renamed = recents.find((study) => study.formerPath === ref.studyPath && !study.missing);
  if (renamed) return { ...ref, studyPath: renamed.path };
  if (await exists(ref.studyPath)) return ref;
  throw new Error("The study's folder has moved or can't be reached");
}

/** Takes a piece that the page has posted to its `growingFileAddress`. */
export async function takePostedPiece(
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const { searchParams } = new URL(request.url ?? "", "http://localhost");
  const { studyPath = "", id = "", position } = Object.fromEntries(searchParams);
  const ref = { studyPath, id: id as GrowingFileRef["id"] };
  try {
    if (request.method !== "POST") throw new Error("A piece has to be posted");
    await writeGrowingFile({ ...ref, position: Number(position), bytes: await buffer(request) });
    response.end();
  } catch (error) {
    refuse(response, 400, error instanceof Error ? error.message : String(error));
  }
}

/** Gives the file its place in the study, as `writeAttachment` does. Asked again, it tells the same. */
export async function keepGrowingFile(asked: KeepGrowingFileRequest): Promise<{ relPath: string }> {
  const request = await followStudy(asked);
  const { studyPath, relPath } = request;
  const path = findPath(request);
  if (!safeRelativePath(relPath)) throw new Error("relPath must be relative");
  const file = hearOf(path);
  const keep = async () => {
    await inTurn(path, () => {}); // its last write may still be under way
    const kept = await createAttachment(studyPath, relPath, (target) => moveFile(path, target));
    await removeFolders(path);
    return kept;
  };
  file.kept ??= keep().catch((error) => {
    file.kept = null;
    throw error;
  });
  return file.kept;
}

/** Moves a recording to the trash, wherever it lies by now. What is left of a copy just goes. */
export async function discardGrowingFile(asked: GrowingFileRef): Promise<void> {
  const ref = await followStudy(asked);
  const path = findPath(ref);
  const kept = await hearOf(path).kept;
  await inTurn(path, async () => {
    if (kept) await desktop().moveToTrash(join(ref.studyPath, kept.relPath));
    else if (isCopy(ref.id)) await rm(path, { force: true });
    else await desktop().moveToTrash(path);
  });
  await removeFolders(path);
}

let nextLook: NodeJS.Timeout | undefined;

/** The recordings that still lie in the hidden folder. Copies that nobody goes on with are removed. */
export async function listLeftRecordings(studyRoot: string): Promise<LeftRecording[]> {
  const folder = join(studyRoot, WORKSPACE_DIR, GROWING_FOLDER);
  const left: LeftRecording[] = [];
  let isCopying = false;
  // A stranger's study may hold a link here, and lead to the person's own files.
  await unlink(folder).catch(() => {}); // which fails for a real folder
  const place = await realpath(folder).catch(() => null);
  if (place !== join(await realpath(studyRoot), WORKSPACE_DIR, GROWING_FOLDER)) return [];
  for (const way of await listNames(folder)) {
    if (!(await lstat(join(folder, way))).isDirectory()) continue;
    for (const name of await listNames(join(folder, way))) {
      const id = `${way}/${name}` as LeftRecording["id"];
      const path = findPath({ studyPath: studyRoot, id });
      const lastHeardAt = growingFiles.get(path)?.lastHeardAt ?? 0;
      const isGrowing = Date.now() - lastHeardAt < SILENCE_MS;
      const isEmpty = await stat(path).then(
        ({ size }) => size === 0,
        () => true,
      );
      if (!isGrowing && (isEmpty || isCopy(id))) await rm(path, { recursive: true, force: true });
      else if (!isCopy(id)) left.push({ id, isGrowing });
      else isCopying = true;
    }
    await rmdir(join(folder, way)).catch(() => {}); // unless something is left in it
  }
  clearTimeout(nextLook);
  if (isCopying) {
    // The page that copies may just have gone, which shows by its silence.
    nextLook = setTimeout(() => void listLeftRecordings(studyRoot).catch(() => {}), SILENCE_MS);
    nextLook.unref();
  }
  return left;
}

function isCopy(id: string): boolean {
  return id.startsWith("copy-");
}

function hearOf(path: string): GrowingFile {
  const file = growingFiles.get(path) ?? { lastHeardAt: 0, kept: null };
  growingFiles.set(path, file);
  file.lastHeardAt = Date.now();
  return file;
}

function findPath({ studyPath, id }: GrowingFileRef): string {
  if (typeof studyPath !== "string" || studyPath === "") throw new Error("studyPath is required");
  const way = safeRelativePath(id);
  if (way?.split("/").length !== 2) throw new Error("id must name a folder and a file");
  return resolve(studyPath, WORKSPACE_DIR, GROWING_FOLDER, way);
}

async function writeAll(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  let done = 0;
  while (done < bytes.length) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done);
    done += bytesWritten;
  }
}

/** Fails where something has the path already. */
async function moveFile(path: string, target: string): Promise<void> {
  await writeFile(target, "", { flag: "wx" });
  try {
    await rename(path, target).catch(async (error) => {
      if (error.code !== "EXDEV") throw error;
      await copyFile(path, target); // a folder of the study may lie on another disk
      await rm(path);
    });
  } catch (error) {
    await rm(target, { force: true });
    throw error;
  }
}

/** Those that the file has left empty. */
async function removeFolders(path: string): Promise<void> {
  for (const folder of [dirname(path), dirname(dirname(path))]) await rmdir(folder).catch(() => {});
}

function listNames(folder: string): Promise<string[]> {
  return readdir(folder).catch(() => []);
}
