import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { resolve } from "node:path";
import { broadcast, broadcastToOthers } from "../frame/windows";
import { withoutMark } from "./byte-order-mark";
import { inTurn } from "./turns";

/** What the program's own last write has left of each note, or of an attachment, which has no digest. */
const ownWrites = new Map<string, { state: string; digest: string | null }>();

/** Tells every window that a note's text is not the one it may know. */
export function broadcastFileContentChanged(absolutePath: string): void {
  broadcast("study:file-content-changed", absolutePath);
}

/**
 * Tells every window that a note or folder has another path, so that its tabs and unsaved words follow.
 * Comes first of all news about either path.
 */
export function broadcastFileMoved(oldPath: string, newPath: string): void {
  broadcast("study:file-moved", oldPath, newPath);
}

/** Tells the others of a move that a window has asked for: its own tabs follow when it is answered. */
export function announceMove(oldPath: string, newPath: string): void {
  broadcastToOthers("study:file-moved", oldPath, newPath);
}

/** Tells the others of a text that a window has saved: it knows itself what it wrote. */
export function announceSave(absolutePath: string): void {
  broadcastToOthers("study:file-content-changed", absolutePath);
}

/**
 * Remembers the text that the program has just written to a note, so that the watcher's word of it is
 * no news. Belongs into the turn of the write.
 */
export async function noteOwnWrite(path: string, text: string): Promise<void> {
  ownWrites.set(resolve(path), { state: await readState(path), digest: digestOf(text) });
}

/** Remembers an attachment that the program has just made, for the same reason. */
export async function noteOwnFile(path: string): Promise<void> {
  ownWrites.set(resolve(path), { state: await readState(path), digest: null });
}

/** Whether a note's text is the one that the program itself wrote there last. */
export function isOwnText(path: string, text: string): boolean {
  return ownWrites.get(resolve(path))?.digest === digestOf(text);
}

/** Announces a file that the watcher saw change, unless the program itself wrote what it holds. */
export async function announceForeignChange(path: string): Promise<void> {
  // In the file's turn, as a write of our own may be on its way.
  await inTurn(path, async () => {
    const state = await readState(path);
    if (state !== "" && !(await isOwnWrite(path, state))) broadcastFileContentChanged(path);
  });
}

async function isOwnWrite(path: string, state: string): Promise<boolean> {
  const own = ownWrites.get(resolve(path));
  if (state !== own?.state) return false;
  if (own.digest === null) return true;
  // Another program may have written before the state of our own write could be read.
  const content = await readFile(path, "utf8").catch(() => "");
  return isOwnText(path, withoutMark(content));
}

/** Names a text by its content. */
export function digestOf(text: string): string {
  return createHash("sha1").update(text).digest("base64");
}

/** Another program's text has another file, size or time; "" when there is no such file. */
async function readState(path: string): Promise<string> {
  const stats = await stat(path, { bigint: true }).catch(() => null);
  return stats ? `${stats.ino} ${stats.size} ${stats.mtimeNs}` : "";
}
