import { realpath } from "node:fs/promises";
import { basename, extname, isAbsolute } from "node:path";
import { isCanvasName, isMarkdownName } from "../../shared/paths";
import type { SaveBytesRequest } from "../../shared/study";
import { isPathWithinAllowedStudyRoot } from "../assets/allowed-roots";
import { atomicWriteFile } from "../frame/atomic-write";
import { desktop } from "../host/types";
import { asListed, isMissing } from "../notes/names";
import { classifyAttachmentKind } from "./attachments";

/** Asks the person for the folder of a study, or of one that begins there. */
export async function pickFolder(isForNewStudy = false): Promise<string | null> {
  const title = isForNewStudy
    ? "Choose an empty folder, or make one: it becomes your study"
    : "Choose a folder for your study";
  const proposedName = isForNewStudy ? "My study" : "";
  const folder = await desktop().chooseFolder({ title, proposedName });
  return folder && asListed(folder);
}

/** Asks where to save the bytes, and does so. `null` when the person cancels. */
export async function saveBytesDialog(request: SaveBytesRequest): Promise<string | null> {
  const { bytes, defaultFileName, title = "Save", filters = [] } = request;
  if (!(bytes instanceof Uint8Array)) throw new Error("bytes must be a Uint8Array");
  if (typeof defaultFileName !== "string" || defaultFileName === "") {
    throw new Error("defaultFileName is required");
  }
  const path = await desktop().chooseSavePath({ title, defaultFileName, filters });
  // In one step: a file that is replaced stays whole when the disk is full.
  if (path !== null) await atomicWriteFile(path, bytes);
  return path;
}

/** Documents that people keep beside their notes. None of them is a program. */
const DOCUMENT_EXTS = new Set(
  [
    [".txt", ".csv", ".json", ".rtf", ".htm", ".html", ".epub", ".mobi", ".djvu"],
    [".doc", ".docx", ".xls", ".xlsx", ".ppt", ".pptx", ".odt", ".ods", ".odp"],
    [".pages", ".numbers", ".key"],
  ].flat(),
);

/**
 * Opens a file of a study with its usual program. The study may be a stranger's, so what could itself
 * be a program is only shown in its folder.
 */
export async function openInDefaultApp(absolutePath: string): Promise<void> {
  if (!isAbsolute(absolutePath) || !isPathWithinAllowedStudyRoot(absolutePath)) {
    throw new Error("Refusing to open path outside an allowed study root");
  }
  // A link may have another name than the file that it leads to.
  const file = await realpath(absolutePath).catch((error) => {
    if (!isMissing(error)) throw error;
    throw new Error(`“${basename(absolutePath)}” is no longer there.`);
  });
  const names = [absolutePath, file];
  if (names.every(isToRead)) await desktop().openPath(absolutePath);
  else await desktop().revealInFolder(absolutePath);
}

function isToRead(path: string): boolean {
  if (isMarkdownName(path) || isCanvasName(path)) return true;
  const ext = extname(path).toLowerCase();
  return DOCUMENT_EXTS.has(ext) || classifyAttachmentKind(ext) !== null;
}

/** Shows a file in the system's file manager. Never fails. */
export async function revealInFolder(absolutePath: string): Promise<void> {
  void desktop()
    .revealInFolder(absolutePath)
    .catch((error: Error) => console.warn(`[study] could not reveal ${absolutePath}:`, error));
}
