import { rename } from "node:fs/promises";
import { isWithin } from "../../shared/paths";
import { retryWhileHeld } from "../frame/atomic-write";
import { followMovedNotes } from "../recovery/snapshots";

/** For how long a window may not have heard of a move. Later on another note may have the old path. */
const LATEST_NEWS_MS = 60_000;

/** Notes and folders that have just been moved, in their order. */
const moves = new Set<{ from: string; to: string }>();

/**
 * Gives a note or folder another path, as a step of its turn. Its snapshots follow, and so do the last
 * words of a window that hasn't heard of it yet.
 */
export async function moveEntry(from: string, to: string): Promise<void> {
  await retryWhileHeld(() => rename(from, to));
  const move = { from, to };
  moves.add(move);
  setTimeout(() => moves.delete(move), LATEST_NEWS_MS).unref();
  await followMovedNotes(from, to);
}

/** Where what had this path a moment ago is now. */
export function followMoves(path: string): string {
  let newPath = path;
  for (const { from, to } of moves) {
    if (isWithin(from, newPath)) newPath = to + newPath.slice(from.length);
  }
  return newPath;
}
