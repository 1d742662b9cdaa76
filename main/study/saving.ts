import { dirname, relative, sep } from "node:path";
import { type FoundText, maySave, type SaveOrigin } from "../../shared/saves";
import { makeFolder } from "../frame/make-folder";
import { isOwnText } from "../notes/content-changes";
import { isMissing } from "../notes/names";
import { NotUtf8Error, readText, reviseText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { takeSnapshot } from "../recovery/snapshots";
import { findVaultRoot } from "../recovery/study-root";

/** For how long a saved text is at hand: another program may write an older one that it has read before. */
const SAVED_TEXT_MS = 60 * 60 * 1000;

/** By note, the text that its window has saved last, and what forgets it. */
const savedTexts = new Map<string, { text: string; timer: NodeJS.Timeout }>();

/**
 * Saves a text over the one that it was made from, as a step of the note's turn, and resolves with the text
 * that was there. When the file says something else by now, or has gone, nothing is written and the answer
 * tells what is there.
 */
export async function saveText(
  path: string,
  text: string,
  origin: SaveOrigin,
): Promise<string | FoundText> {
  const isMadeAnew = origin.texts.includes(null);
  if (isMadeAnew) await makeFolder(dirname(path));
  let refusal: FoundText | undefined;
  const revise = (before: string, wasReplaced: boolean) => {
    const found = isMadeAnew && before === "" ? null : before; // the file may have been made just now
    if (maySave(found, text, origin)) return text === before ? null : text;
    refusal = { ...describe(path, before), ...(wasReplaced && { wasReplaced }) };
    return null;
  };
  try {
    const replaced = await reviseText(path, revise, { isMadeAnew });
    if (refusal) return refusal;
    remember(path, text);
    return replaced;
  } catch (error) {
    const look = lookPast(error);
    if (look.found !== null && maySave(look.found, text, origin)) throw error; // it stays like this
    return look;
  }
}

/** What a note's file says now. */
export function lookAtFile(path: string): Promise<FoundText> {
  return inTurn(path, async () => {
    try {
      return describe(path, await readText(path));
    } catch (error) {
      return lookPast(error);
    }
  });
}

function describe(path: string, found: string): FoundText {
  const isOwn = isOwnText(path, found);
  if (!isOwn) keepReplaced(path, found);
  return { found, isOwn };
}

function remember(path: string, text: string): void {
  forget(path);
  const timer = setTimeout(() => forget(path), SAVED_TEXT_MS).unref();
  savedTexts.set(path, { text, timer });
}

function forget(path: string): void {
  clearTimeout(savedTexts.get(path)?.timer);
  savedTexts.delete(path);
}

/**
 * Keeps for recovery what a person has saved and another program has written over. That one may not have
 * known of their words, and then nothing tells that they weren't taken out on purpose.
 */
function keepReplaced(path: string, found: string): void {
  const saved = savedTexts.get(path)?.text;
  if (saved === undefined) return;
  const lines = new Set(found.split("\n"));
  if (saved.split("\n").every((line) => lines.has(line))) return;
  forget(path);
  const keep = async () => {
    const studyRoot = await findVaultRoot(path);
    await takeSnapshot(studyRoot, relative(studyRoot, path).replaceAll(sep, "/"), saved);
  };
  keep().catch((error) => {
    console.error(`[study] the last text of "${path}" can't be kept`, error);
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
