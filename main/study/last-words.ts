import { relative, sep } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { joinLastDrawing } from "../../shared/canvas/join-canvases";
import { isDrawing } from "../../shared/canvas/scene";
import { isCanvasName } from "../../shared/paths";
import type { LastWords } from "../../shared/recovery";
import { ForeignWrite, joinLastWords, type SaveOrigin } from "../../shared/saves";
import { fanOut } from "../frame/fan-out";
import { SerialQueues } from "../frame/serial-queues";
import { getSnapshotImpl } from "../recovery/browsing";
import { changeKeptWords, readKeptWords } from "../recovery/kept-words";
import { takeSnapshot } from "../recovery/snapshots";
import { findVaultRoot } from "../recovery/study-root";
import { keepWhenLate, type NewName, readLateWords, type UnsaidWords } from "./late-words";
import { readWorkspace, writeWorkspace } from "./layout-files";
import { followMoves } from "./moves";
import { renameFile, writeFile } from "./note-files";

/** By note: what its window says while it closes. */
const saying = new SerialQueues();

/**
 * Writes what a closing window still holds of a note. Nobody may be left to hear a refusal: the text is
 * joined with what the file says, once that is whole, wherever the note is by now. Until then, and when
 * it can't be written, it is kept for recovery. Resolves with what is still kept, else with `null`.
 */
export function writeLastWords(
  path: string,
  text: string,
  texts: SaveOrigin["texts"],
): Promise<LastWords | null> {
  const words = { path, text, texts };
  return say(words, keepWhenLate(words));
}

/** Renames a note or folder, at the next start if its disk doesn't answer before the program ends. */
export function renameSoonerOrLater(path: string, newName: string): Promise<string> {
  return renameFile(path, newName).finally(keepWhenLate({ path, newName }));
}

/**
 * Writes what an earlier run could not, as the disk didn't answer. One after another: it may still be silent,
 * and each would keep a thread. Never fails.
 */
export async function sayLateWords(): Promise<void> {
  for (const { words, forget } of await readLateWords()) {
    const step = "newName" in words ? renameLate(words).finally(forget) : say(words, forget);
    await step.catch((error) => console.error("[study] late last words", error));
  }
}

/** The saved tabs of the study come along, as no window does that for them. */
async function renameLate({ path, newName }: NewName): Promise<void> {
  const studyRoot = await findVaultRoot(await renameFile(path, newName));
  const layout = await readWorkspace(studyRoot);
  if (layout) await writeWorkspace(studyRoot, layout);
}

/** `forget` runs once the words are in their note, or kept for recovery. */
function say(
  { path, text, texts }: UnsaidWords,
  forget: () => Promise<void>,
): Promise<LastWords | null> {
  return saying.run(path, async () => {
    const isWritten = await writeFile(path, text, { texts }).then(
      (refusal) => !refusal,
      () => false,
    );
    if (isWritten) {
      await forget();
      return null;
    }
    // Before anything that takes time, as the program is about to end.
    const kept = await keep(path, text).catch((error) => {
      console.error(`[study] last words of "${path}" can't be kept`, error);
      return null;
    });
    if (kept) await forget();
    const isJoined = await joinWhenWhole(path, text, texts).catch((error) => {
      console.error(`[study] last words of "${path}" can't be written`, error);
      return false;
    });
    if (!isJoined) return kept;
    await forget();
    if (kept) await forgetLastWords(kept);
    return null;
  });
}

/** Resolves when no last words are waiting to be written. */
export function lastWordsSettled(): Promise<void> {
  return saying.settled();
}

/** What closed windows could not write, the oldest first, as long as it is kept. */
export async function listLastWords(): Promise<LastWords[]> {
  await saying.settled();
  const list = await readKeptWords();
  const isKept = await fanOut(list, ({ vaultRoot, relativePath, ts }) =>
    getSnapshotImpl(vaultRoot, relativePath, ts).then(
      (text) => text !== null,
      () => false,
    ),
  );
  return list.filter((_words, i) => isKept[i]);
}

/** The person has heard of it, or it stands in its note after all. Its snapshot stays. */
export function forgetLastWords(words: LastWords): Promise<void> {
  return changeKeptWords((list) => list.filter((other) => !isSame(other, words)));
}

/** Resolves false when the note has no file. */
async function joinWhenWhole(
  path: string,
  text: string,
  texts: SaveOrigin["texts"],
): Promise<boolean> {
  const foreignWrite = new ForeignWrite();
  let place = path;
  for (;;) {
    const askedAt = performance.now();
    const refusal = await writeFile(place, text, { texts });
    if (!refusal) return true;
    const { found, isOwn } = refusal;
    if (found === null && place !== followMoves(path)) {
      place = followMoves(path);
      continue;
    }
    // A drawing that is still being written can't be read.
    const isWhole = isOwn || (found !== null && isCanvasName(place) && isDrawing(found));
    const waitMs = isWhole ? 0 : foreignWrite.look(found, askedAt, performance.now());
    if (waitMs > 0) {
      await wait(waitMs);
    } else if (found === null) {
      return false;
    } else {
      const known = texts.filter((text) => text !== null);
      const joined = isCanvasName(place)
        ? joinLastDrawing(found, text, known)
        : joinLastWords(found, text, texts);
      if (!(await writeFile(place, joined, { texts: [found] }))) return true;
    }
  }
}

async function keep(path: string, text: string): Promise<LastWords> {
  const vaultRoot = await findVaultRoot(path);
  const relativePath = relative(vaultRoot, path).replaceAll(sep, "/");
  const ts = await takeSnapshot(vaultRoot, relativePath, text);
  const words = { vaultRoot, relativePath, ts };
  await changeKeptWords((list) => [...list.filter((other) => !isSame(other, words)), words]);
  return words;
}

function isSame(a: LastWords, b: LastWords): boolean {
  return a.vaultRoot === b.vaultRoot && a.relativePath === b.relativePath && a.ts === b.ts;
}
