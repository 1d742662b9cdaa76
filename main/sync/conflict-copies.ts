/*
 * Finds the conflict copies in a study by their file names, and ends a conflict in one of three
 * ways. Paths come in relative to the study's root with "/" between segments, and are joined to
 * the root only for work on the disk. Changes to files happen within turns, and windows are told
 * of them only after the disk has changed. A text that is given up goes to the snapshots first, so
 * a failure on the way loses neither version.
 */
import { readdir, rm } from "node:fs/promises";
import { basename, dirname, extname, join, posix } from "node:path";
import { safeRelativePath } from "../../shared/safe-relative-path";
import type { ConflictChoice, ConflictGroup } from "../../shared/sync";
import { broadcastFileContentChanged, broadcastFileMoved } from "../notes/content-changes";
import { isMissing, isTaken, numberedNames } from "../notes/names";
import { readText, writeText } from "../notes/note-text";
import { inTurn } from "../notes/turns";
import { takeSnapshot } from "../recovery/snapshots";
import { moveEntry } from "../study/moves";
import { isCopyOf, parseConflictName, renameConflictAsPermanent } from "./conflict-names";

/** The conflict copies of a study, by the note that each was made of, though it may have gone. */
export async function listConflictsInTree(studyRoot: string): Promise<ConflictGroup[]> {
  // The key is the path the original would have beside its copy, worked out from the copy's name
  // alone, so no look at the note is needed.
  const groups = new Map<string, ConflictGroup>();
  async function walk(folder: string): Promise<void> {
    const entries = await readdir(join(studyRoot, folder), { withFileTypes: true });
    for (const entry of entries) {
      if (entry.name.startsWith(".")) continue;
      const path = posix.join(folder, entry.name);
      if (entry.isDirectory()) await walk(path);
      const name = entry.isFile() ? parseConflictName(entry.name) : null;
      if (!name) continue;
      const { original, fromDevice, createdAt } = name;
      const originalPath = posix.join(folder, original);
      const group = groups.get(originalPath) ?? { originalPath, copies: [] };
      group.copies.push({ path, fromDevice, createdAt });
      groups.set(originalPath, group);
    }
  }
  await walk("");
  return Array.from(groups.values());
}

/** Ends a conflict. The text that goes stays among the note's snapshots. */
export async function resolveConflict(
  studyRoot: string,
  notePath: string,
  copyPath: string,
  choice: ConflictChoice,
): Promise<void> {
  // Must come before the paths are joined to the root, since everything after it reads, overwrites
  // or removes what they name.
  assertCopyOf(copyPath, notePath);
  const note = join(studyRoot, notePath);
  const copy = join(studyRoot, copyPath);
  switch (choice) {
    // The copy's text wins here and replaces the note's; "keep-theirs" leaves the note as it is
    // and drops the copy.
    case "keep-mine":
      return inTurn([note, copy], async () => {
        const text = await readText(copy);
        // A note that has gone is no obstacle: it is written anew from the copy. Any other failure
        // ends this before something is changed.
        const replaced = await readText(note).catch((error) => {
          if (!isMissing(error)) throw error;
          return null;
        });
        // Compared with `null`, as an empty note is also a text that gets replaced.
        if (replaced !== null) await takeSnapshot(studyRoot, notePath, replaced);
        await writeText(note, text);
        // Last of the steps on the disk: if the snapshot or the write fails, the copy is still
        // there for another try.
        await rm(copy);
        broadcastFileContentChanged(note);
        broadcastFileContentChanged(copy);
      });
    case "keep-theirs":
      return inTurn(copy, async () => {
        await takeSnapshot(studyRoot, notePath, await readText(copy));
        await rm(copy);
        broadcastFileContentChanged(copy);
      });
    case "keep-both":
      return keepAsNote(copy);
    default:
      throw new Error(`unknown conflict choice: ${choice}`);
  }
}

/** Gives a conflict copy the name of a note like any other, under which it syncs. */
async function keepAsNote(copy: string): Promise<void> {
  const name = renameConflictAsPermanent(basename(copy));
  const extension = extname(name);
  // The turn is the folder's, not the copy's, because the choice of a free name depends on all
  // that lies beside it.
  await inTurn(dirname(copy), async () => {
    for (const freeName of numberedNames(basename(name, extension), extension)) {
      const path = join(dirname(copy), freeName);
      if (await isTaken(path, copy)) continue;
      await moveEntry(copy, path);
      broadcastFileMoved(copy, path);
      return;
    }
    throw new Error(`There are too many notes named "${name}" already.`);
  });
}

function assertCopyOf(copyPath: string, notePath: string): void {
  // A path that `safeRelativePath` would alter is refused, not used in its altered form.
  const areSafe = [copyPath, notePath].every((path) => safeRelativePath(path) === path);
  // Both must lie in the same folder: a copy in "Topics" doesn't belong to a note at the root,
  // where "Topics" is compared with ".".
  const isCopy =
    areSafe &&
    posix.dirname(copyPath) === posix.dirname(notePath) &&
    isCopyOf(posix.basename(copyPath), posix.basename(notePath));
  if (!isCopy) throw new Error(`"${copyPath}" is no conflict copy of "${notePath}".`);
}
