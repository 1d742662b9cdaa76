import { randomUUID } from "node:crypto";
import type { SaveOrigin } from "../../shared/saves";
import { forgetRecord, listRecords, readRecord, writeRecord } from "../frame/records";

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

const FOLDER = "late-words";
/** The program waits longer than that for its last writes. */
const LATE_MS = 1000;

/**
 * Keeps last words, or a new name, for the next start when they are late, as the disk of their note may not
 * answer before the program ends. Returns the way to forget them.
 */
export function keepWhenLate(words: UnsaidWords | NewName): () => Promise<void> {
  const record = `${FOLDER}/${Date.now()}-${randomUUID()}.json`;
  let writing: Promise<void> | undefined;
  const timer = setTimeout(() => {
    writing = writeRecord(record, words).catch((error) => {
      console.error(`[study] last words of "${words.path}" can't be kept for later`, error);
    });
  }, LATE_MS);
  return async () => {
    clearTimeout(timer);
    await writing;
    if (writing) await forgetRecord(record);
  };
}

/** What an earlier run has kept, the oldest first, each with the way to forget it. */
export async function readLateWords(): Promise<
  { words: UnsaidWords | NewName; forget: () => Promise<void> }[]
> {
  const records = listRecords(FOLDER).map(async (record) => ({
    words: (await readRecord(record)) as UnsaidWords | NewName | null,
    forget: () => forgetRecord(record),
  }));
  return (await Promise.all(records)).flatMap(({ words, forget }) =>
    words ? [{ words, forget }] : [],
  );
}
