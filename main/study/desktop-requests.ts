import { isAbsolute } from "node:path";
import type { SaveBytesRequest } from "../../shared/study";
import { isPathWithinAllowedStudyRoot } from "../assets/allowed-roots";
import { atomicWriteFile } from "../frame/atomic-write";
import { desktop } from "../host/types";

/** Asks the person for a study's folder, which may be a new one. */
export function pickFolder(): Promise<string | null> {
  return desktop().chooseFolder({ title: "Choose a folder for your study" });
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

/** Opens a file of a study with its usual program. */
export async function openInDefaultApp(absolutePath: string): Promise<void> {
  if (!isAbsolute(absolutePath) || !isPathWithinAllowedStudyRoot(absolutePath)) {
    throw new Error("Refusing to open path outside an allowed study root");
  }
  await desktop().openPath(absolutePath);
}

/** Shows a file in the system's file manager. Never fails. */
export async function revealInFolder(absolutePath: string): Promise<void> {
  void desktop()
    .revealInFolder(absolutePath)
    .catch((error: Error) => console.warn(`[study] could not reveal ${absolutePath}:`, error));
}
