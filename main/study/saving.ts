import { dirname } from "node:path";
import { type FoundText, maySave, type SaveOrigin } from "../../shared/saves";
import { makeFolder } from "../frame/make-folder";
import { isOwnText } from "./content-changes";
import { isMissing } from "./names";
import { NotUtf8Error, readText, reviseText } from "./note-text";
import { inTurn } from "./turns";

/**
 * Saves a text over the one that it was made from, as a step of the note's turn. When the file says
 * something else by now, or has gone, nothing is written and the answer tells what is there.
 */
export async function saveText(
  path: string,
  text: string,
  origin: SaveOrigin,
): Promise<FoundText | undefined> {
  const isMadeAnew = origin.texts.includes(null);
  if (isMadeAnew) await makeFolder(dirname(path));
  let refusal: FoundText | undefined;
  const revise = (before: string) => {
    const found = isMadeAnew && before === "" ? null : before; // the file may have been made just now
    if (maySave(found, text, origin)) return text === before ? null : text;
    refusal = { found: before, isOwn: isOwnText(path, before) };
    return null;
  };
  try {
    await reviseText(path, revise, { isMadeAnew });
  } catch (error) {
    const look = lookPast(error);
    if (look.found !== null && maySave(look.found, text, origin)) throw error; // it stays like this
    return look;
  }
  return refusal;
}

/** What a note's file says now. */
export function lookAtFile(path: string): Promise<FoundText> {
  return inTurn(path, async () => {
    try {
      const found = await readText(path);
      return { found, isOwn: isOwnText(path, found) };
    } catch (error) {
      return lookPast(error);
    }
  });
}

/** What is known of a file that could not be read as it has gone, or isn't whole yet. */
function lookPast(error: unknown): FoundText {
  if (isMissing(error)) return { found: null, isOwn: false };
  if (error instanceof NotUtf8Error && error.begunText !== null) {
    return { found: error.begunText, isOwn: false };
  }
  throw error;
}
