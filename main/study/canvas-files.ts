import { dirname, relative, sep } from "node:path";
import type { CanvasAnswer, FoundCanvas } from "../../shared/canvas/saves";
import { makeFolder } from "../frame/make-folder";
import { announceSave, digestOf } from "../notes/content-changes";
import { isMissing } from "../notes/names";
import { handToDisk, readText, reviseText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { notifyWrite } from "../recovery/snapshots";
import { findVaultRoot } from "../recovery/study-root";

/** What a canvas file says. As bytes it crosses to the window without holding that up. */
export function readCanvas(path: string): Promise<FoundCanvas | null> {
  return inTurn(path, async () => {
    try {
      return describe(await readText(path));
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  });
}

/**
 * Writes a canvas over what it was made from, named by its digest. When the file says something else
 * by now, or has gone, nothing is written and the answer tells what is there. The digest `null` makes
 * a file that isn't there.
 */
export async function writeCanvas(
  path: string,
  pieces: Uint8Array[],
  origin: string | null,
): Promise<CanvasAnswer> {
  const text = Buffer.concat(pieces).toString("utf8");
  return inTurn(path, async () => {
    const isMadeAnew = origin === null;
    if (isMadeAnew) await makeFolder(dirname(path));
    let found: string | undefined;
    let replaced = "";
    const revise = (before: string) => {
      replaced = before;
      if (before === text) return null;
      if (isMadeAnew ? before === "" : digestOf(before) === origin) return text;
      found = before;
      return null;
    };
    try {
      await reviseText(path, revise, { isMadeAnew });
    } catch (error) {
      if (isMissing(error)) return { refusal: null };
      throw error;
    }
    if (found !== undefined) return { refusal: describe(found) };
    announceSave(path);
    handToDisk(path);
    const studyRoot = await findVaultRoot(path);
    notifyWrite(studyRoot, relative(studyRoot, path).replaceAll(sep, "/"), text, replaced);
    return { digest: digestOf(text) };
  });
}

function describe(text: string): FoundCanvas {
  return { bytes: Buffer.from(text), digest: digestOf(text) };
}
