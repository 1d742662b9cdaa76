import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { isWithin } from "../../shared/paths";
import { type SaveOrigin, type SaveRefusal, settleSave } from "../../shared/saves";
import { reviseText } from "./note-text";

/** Many programs save a file by deleting it and making it anew. */
const RETURN_MS = 1000;

/** Notes and folders that have been renamed in this run, in their order. */
const moves: { from: string; to: string }[] = [];

/** Remembers a rename for the last words of a window that hasn't heard of it yet. */
export function noteMove(from: string, to: string): void {
  moves.push({ from, to });
}

/** Where what had this path is now. */
export function followMoves(path: string): string {
  return moves.reduce(
    (path, { from, to }) => (isWithin(from, path) ? to + path.slice(from.length) : path),
    path,
  );
}

/**
 * Saves a text over the one that it was made from, as a step of the note's turn. When the file says
 * something else by now, or has gone, nothing is written and the answer tells what is there.
 */
export async function saveText(
  path: string,
  text: string,
  origin: SaveOrigin,
): Promise<SaveRefusal | undefined> {
  const isMadeAnew = origin.texts.includes(null);
  if (isMadeAnew) await mkdir(dirname(path), { recursive: true });
  let refusal: SaveRefusal | undefined;
  const revise = (before: string) => {
    const found = isMadeAnew && before === "" ? null : before; // the file may have been made just now
    const newText = settleSave(found, text, origin);
    if (newText === null) refusal = { found: before };
    return newText === before ? null : newText;
  };
  try {
    await reviseText(path, revise, { isMadeAnew }).catch(async (error) => {
      const mayReturn = origin.isLast && followMoves(path) === path;
      if (!isMissing(error) || !mayReturn) throw error;
      await wait(RETURN_MS);
      await reviseText(path, revise);
    });
  } catch (error) {
    if (!isMissing(error)) throw error;
    return { found: null };
  }
  return refusal;
}

function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === "ENOENT";
}
