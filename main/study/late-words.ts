import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SaveOrigin } from "../../shared/saves";
import { appFolders } from "../frame/folders";

/** What a closing window still held of a note, and what that was made from. */
export interface UnsaidWords {
  path: string;
  text: string;
  texts: SaveOrigin["texts"];
}

/** What a note or folder was to be called. */
export interface NewName {
  path: string;
  newName: string;
}

/** The program waits longer than that for its last writes. */
const LATE_MS = 1000;

/**
 * Keeps last words, or a new name, for the next start when they are late, as the disk of their note may not
 * answer before the program ends. Returns the way to forget them.
 */
export function keepWhenLate(words: UnsaidWords | NewName): () => void {
  let record: string | null = null;
  const timer = setTimeout(() => {
    try {
      record = writeRecord(words);
    } catch (error) {
      console.error(`[study] last words of "${words.path}" can't be kept for later`, error);
    }
  }, LATE_MS);
  return () => {
    clearTimeout(timer);
    if (record !== null) rmSync(record, { force: true });
    record = null;
  };
}

/** What an earlier run has kept, the oldest first, each with the way to forget it. */
export function readLateWords(): { words: UnsaidWords | NewName; forget: () => void }[] {
  let names: string[] = [];
  try {
    names = readdirSync(recordsFolder()).sort();
  } catch {
    // as nearly always
  }
  return names.flatMap((name) => {
    const record = join(recordsFolder(), name);
    const forget = () => rmSync(record, { force: true });
    try {
      return { words: JSON.parse(readFileSync(record, "utf8")), forget };
    } catch (error) {
      if (error instanceof SyntaxError) forget(); // the program was killed as it wrote this
      return [];
    }
  });
}

/** At once, as a disk that doesn't answer may hold all threads that write files. */
function writeRecord(words: UnsaidWords | NewName): string {
  if (!existsSync(recordsFolder())) mkdirSync(recordsFolder());
  const record = join(recordsFolder(), `${Date.now()}-${randomUUID()}.json`);
  writeFileSync(record, JSON.stringify(words));
  return record;
}

function recordsFolder(): string {
  return join(appFolders().userData, "late-words");
}
