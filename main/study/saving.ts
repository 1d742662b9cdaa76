import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { type SaveOrigin, type SaveRefusal, settleSave } from "../../shared/saves";
import { followMoves } from "./moves";
import { isMissing } from "./names";
import { reviseText } from "./note-text";

/** Many programs save a file by deleting it and making it anew, or empty it before they write. */
const RETURN_MS = 1000;

/**
 * Saves a text over the one that it was made from, as a step of the note's turn. When the file says
 * something else by now, or has gone, nothing is written and the answer tells what is there. Last words
 * give a file that is gone or empty a moment to come back.
 */
export async function saveText(
  path: string,
  text: string,
  origin: SaveOrigin,
): Promise<SaveRefusal | undefined> {
  const refusal = await trySave(path, text, { texts: origin.texts });
  if (!refusal || !origin.isLast) return refusal;
  if (refusal.found === null && followMoves(path) !== path) return refusal;
  if (!refusal.found) await wait(RETURN_MS);
  return trySave(path, text, origin);
}

async function trySave(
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
    await reviseText(path, revise, { isMadeAnew });
  } catch (error) {
    if (!isMissing(error)) throw error;
    return { found: null };
  }
  return refusal;
}
