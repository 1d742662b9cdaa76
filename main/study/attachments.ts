import { constants } from "node:fs";
import { copyFile, stat, writeFile } from "node:fs/promises";
import { basename, dirname, isAbsolute, relative, resolve, sep } from "node:path";
import { extensionOf } from "../../shared/paths";
import type {
  AttachmentKind,
  CopyAttachmentRequest,
  DialogFilter,
  PickedAttachment,
  StudyAttachment,
  WriteAttachmentRequest,
} from "../../shared/study";
import { findWayInside, isPathWithinAllowedStudyRoot } from "../assets/allowed-roots";
import { findNamesakes } from "../assets/namesakes";
import { fanOut } from "../frame/fan-out";
import { makeFolder } from "../frame/make-folder";
import { desktop } from "../host/types";
import { noteOwnFile } from "../notes/content-changes";
import { createUnderFreeName, numberedNames } from "../notes/names";
import { inTurn } from "../notes/turns";
import { collectFiles } from "../notes/walk";

const LAST_NUMBER = 9999;

const IMAGE_EXTS = [".png", ".jpg", ".jpeg", ".gif", ".webp", ".svg", ".bmp", ".avif"];
const AUDIO_EXTS = [".mp3", ".m4a", ".wav", ".ogg", ".flac", ".aac", ".opus"];
const VIDEO_EXTS = [".mp4", ".mov", ".webm", ".mkv", ".m4v", ".avi"];

// The dialog does not offer just what the kinds hold: a recording in a "webm" may well be sound.
const IMAGES = ["png", "jpg", "jpeg", "gif", "webp", "svg", "bmp", "avif"];
const SOUNDS = ["mp3", "m4a", "wav", "ogg", "flac", "aac"];
const VIDEOS = ["mp4", "mov", "webm", "mkv", "avi", "m4v"];

interface FileDialog {
  title: string;
  filters: DialogFilter[];
}

const ANY_DIALOG: FileDialog = {
  title: "Choose files to embed",
  filters: [
    { name: "Attachments", extensions: [...IMAGES, "pdf", ...SOUNDS, ...VIDEOS] },
    { name: "All files", extensions: ["*"] },
  ],
};

const DIALOGS = new Map<string, FileDialog>([
  ["image", { title: "Choose images to embed", filters: [{ name: "Images", extensions: IMAGES }] }],
  ["pdf", { title: "Choose PDFs to embed", filters: [{ name: "PDF", extensions: ["pdf"] }] }],
  [
    "audio",
    {
      title: "Choose audio files to embed",
      filters: [{ name: "Audio", extensions: [...SOUNDS, "webm"] }],
    },
  ],
  [
    "video",
    { title: "Choose video files to embed", filters: [{ name: "Video", extensions: VIDEOS }] },
  ],
]);

/** Puts bytes into the study, at the wanted path or beside it under a numbered name. */
export async function writeAttachment(req: WriteAttachmentRequest): Promise<{ relPath: string }> {
  const { studyPath, relPath, bytes } = req;
  requireText("studyPath", studyPath);
  requireText("relPath", relPath);
  if (!(bytes instanceof Uint8Array)) throw new Error("bytes must be a Uint8Array");
  if (isAbsolute(relPath)) throw new Error("relPath must be relative");
  return createAttachment(studyPath, relPath, (path) => writeFile(path, bytes, { flag: "wx" }));
}

/** Copies a file from anywhere into the study, as `writeAttachment` does with bytes. */
export async function copyAttachmentFromPath(
  req: CopyAttachmentRequest,
): Promise<{ relPath: string }> {
  const { studyPath, relPath, sourceAbsolutePath } = req;
  requireText("studyPath", studyPath);
  requireText("relPath", relPath);
  requireText("sourceAbsolutePath", sourceAbsolutePath);
  if (isAbsolute(relPath)) throw new Error("relPath must be relative");
  if (!isAbsolute(sourceAbsolutePath)) throw new Error("sourceAbsolutePath must be absolute");
  return createAttachment(studyPath, relPath, (path) =>
    copyFile(sourceAbsolutePath, path, constants.COPYFILE_EXCL),
  );
}

/** Lets the person choose files to embed. */
export async function pickAttachmentFiles(
  kind: AttachmentKind | "any",
): Promise<PickedAttachment[]> {
  const paths = await desktop().chooseFiles(DIALOGS.get(kind) ?? ANY_DIALOG);
  return paths.map((path) => ({ name: basename(path), absolutePath: path }));
}

/** The study's attachments of a kind, wherever they lie in it, the newest first. */
export async function listAttachments(
  studyRoot: string,
  wantedKind: AttachmentKind | "any",
): Promise<StudyAttachment[]> {
  const files = await collectFiles(studyRoot, () => true);
  const attachments = await fanOut(files, async ({ abs, rel, name, ext }) => {
    const kind = classifyAttachmentKind(ext);
    if (kind === null || (wantedKind !== "any" && wantedKind !== kind)) return [];
    const status = await stat(abs).catch(() => null); // it may have gone since
    if (status === null) return [];
    return [{ name, relPath: rel, kind, sizeBytes: status.size, modifiedAt: status.mtimeMs }];
  });
  return attachments.flat().sort((a, b) => b.modifiedAt - a.modifiedAt);
}

/** Those of the paths that are files of an open study, in their order. */
export async function findFiles(paths: string[]): Promise<string[]> {
  const found = await fanOut(paths, async (path) => {
    if (!isPathWithinAllowedStudyRoot(path)) return [];
    const status = await stat(path).catch(() => null);
    return status?.isFile() ? [path] : [];
  });
  return found.flat();
}

/**
 * The files of an open study that notes mean by these paths: each path's own, else the only one of its
 * name, as other programs embed a file by its name alone. `null` where there is none.
 */
export function locateFiles(paths: string[]): Promise<(string | null)[]> {
  return fanOut(paths, async (path) => {
    if ((await findFiles([path])).length > 0) return path;
    const [file = null, ...others] = await findNamesakes(path);
    return others.length === 0 ? file : null;
  });
}

/** What kind of attachment a file with this extension is, given in lower case and with its dot. */
export function classifyAttachmentKind(ext: string): AttachmentKind | null {
  if (IMAGE_EXTS.includes(ext)) return "image";
  if (ext === ".pdf") return "pdf";
  if (AUDIO_EXTS.includes(ext)) return "audio";
  return VIDEO_EXTS.includes(ext) ? "video" : null;
}

function requireText(name: string, value: unknown): void {
  if (typeof value !== "string" || value === "") throw new Error(`${name} is required`);
}

/** Runs `create` with the wanted path, and with numbered ones beside it while they are taken. */
export async function createAttachment(
  studyPath: string,
  relPath: string,
  create: (path: string) => Promise<void>,
): Promise<{ relPath: string }> {
  const root = resolve(studyPath);
  const target = resolve(root, relPath);
  if (!findWayInside(root, target)) throw new Error("relPath escapes study root");

  // In turn, so that the folder is not renamed meanwhile and the program does not end in between.
  return inTurn(target, async () => {
    const folder = dirname(target);
    await makeFolder(folder);
    const extension = extensionOf(basename(target));
    const names = numberedNames(basename(target, extension), extension, { last: LAST_NUMBER });
    const path = await createUnderFreeName(folder, names, create);
    if (path === null) throw new Error("Could not find an available filename");
    await noteOwnFile(path);
    return { relPath: relative(root, path).replaceAll(sep, "/") };
  });
}
