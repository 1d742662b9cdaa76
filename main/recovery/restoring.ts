import { basename, dirname, posix } from "node:path";
import { isCanvasName } from "../../shared/paths";
import type { RecoveryResult } from "../../shared/recovery";
import { makeFolder } from "../frame/make-folder";
import { broadcastFileContentChanged } from "../notes/content-changes";
import { cleanNewName, createUnderFreeName, isMissing, numberedNames } from "../notes/names";
import { createText, readText, replaceText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { getSnapshotImpl } from "./browsing";
import { notifyWrite, takeSnapshot } from "./snapshots";
import { fromNearestStudy, resolveSafeVaultRelPath, type StudyPath } from "./study-root";

/** Puts a snapshot in place of its note. The text that it replaces is kept as a snapshot first. */
export function restoreImpl(
  vaultRoot: string,
  relativePath: string,
  ts: string,
): Promise<RecoveryResult> {
  return toResult(async () => {
    assertTexts(vaultRoot, relativePath, ts);
    const found = findNote(vaultRoot, relativePath);
    const { target } = found;
    await inTurn(target, async () => {
      const note = await fromNearestStudy(found);
      const content = await readSnapshot(note, ts);
      const replaced = await readText(target).catch((error) => {
        if (isMissing(error)) return null;
        throw error;
      });
      if (replaced !== null) await takeSnapshot(note.root, note.relativePath, replaced);
      await replaceText(target, content);
      notifyWrite(note.root, note.relativePath, content);
    });
    broadcastFileContentChanged(target);
    return {};
  });
}

/** Makes a new note of a snapshot, beside the note that it was taken of. */
export function saveAsNewImpl(
  vaultRoot: string,
  relativePath: string,
  ts: string,
  newName: string,
): Promise<RecoveryResult> {
  return toResult(async () => {
    assertTexts(vaultRoot, relativePath, ts, newName);
    const note = await fromNearestStudy(findNote(vaultRoot, relativePath));
    const name = cleanNewName(newName);
    if (name === "") throw new Error("newName is required");
    const content = await readSnapshot(note, ts);

    const folder = dirname(note.target);
    await makeFolder(folder);
    const extension = isCanvasName(note.target) ? ".excalidraw" : ".md"; // a drawing is no text
    const fileName = name.toLowerCase().endsWith(extension) ? name : name + extension;
    const names = numberedNames(
      fileName.slice(0, -extension.length),
      fileName.slice(-extension.length),
    );
    const path = await createUnderFreeName(folder, names, (path) =>
      inTurn(path, () => createText(path, content)),
    );
    if (path === null) throw new Error("Could not find an available filename");
    const newPath = posix.join(posix.dirname(note.relativePath), basename(path));
    notifyWrite(note.root, newPath, content);
    return { path };
  });
}

/** These requests never fail: what went wrong stands in their answer. */
async function toResult(step: () => Promise<{ path?: string }>): Promise<RecoveryResult> {
  try {
    return { ok: true, ...(await step()) };
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) };
  }
}

function assertTexts(...args: unknown[]): void {
  if (args.some((arg) => typeof arg !== "string")) throw new Error("invalid arguments");
}

function findNote(vaultRoot: string, relativePath: string): StudyPath {
  const note = resolveSafeVaultRelPath(vaultRoot, relativePath);
  if (!note) throw new Error("relativePath escapes vault root");
  return note;
}

async function readSnapshot(note: StudyPath, ts: string): Promise<string> {
  const content = await getSnapshotImpl(note.root, note.relativePath, ts);
  if (content === null) throw new Error("snapshot not found");
  return content;
}
