import { isUtf8 } from "node:buffer";
import { type BigIntStats, constants, readFile } from "node:fs";
import { type FileHandle, open, rm, stat } from "node:fs/promises";
import { promisify } from "node:util";
import { basename } from "../../shared/paths";
import { atomicWriteFile, retryWhileHeld } from "../frame/atomic-write";
import { linkIndex } from "../links/service";
import { withMarkOf, withoutMark } from "./byte-order-mark";
import { noteOwnWrite } from "./content-changes";
import { assertPossibleName } from "./names";
import { inTurn } from "./turns";
import { forgetWrite, isLongWrite, keepWrite } from "./unfinished-writes";

/** Reads 5,000 notes in 0.2 s; the function of `node:fs/promises` takes 0.6. */
const readBytes = promisify(readFile);

// The steps that a turn of a note is made of: whoever calls them has the note's turn, or that of a
// folder above it, from `inTurn`. To change a text, read and write it in one turn.

/** The text of a note. Fails when the file isn't UTF-8: written back, it would lose its accents. */
export async function readText(path: string): Promise<string> {
  const content = await retryWhileHeld(() => readBytes(path)).catch(explainFetching(path));
  assertUtf8(path, content);
  return withoutMark(content.toString("utf8"));
}

/**
 * Gives a note its new text, and makes the note when it is missing. It stays the same file, so it
 * keeps the time at which it was made. Text that is not UTF-8 is never written over. Resolves with the
 * text that was there.
 */
export function writeText(path: string, text: string): Promise<string> {
  return reviseText(path, () => text, { isMadeAnew: true });
}

/**
 * Gives a note the text that `revise` makes of the one it has, at once after reading it, as another
 * program may write too. `null` leaves the file alone. Resolves with the text that was there. Where that
 * program has put a new file in the place of the one that was written, `revise` is asked again, with `true`.
 */
export async function reviseText(
  path: string,
  revise: (before: string, wasReplaced: boolean) => string | null,
  { isMadeAnew = false, wasReplaced = false } = {},
): Promise<string> {
  const flags = constants.O_RDWR | (isMadeAnew ? constants.O_CREAT : 0);
  const file = await retryWhileHeld(() => open(path, flags));
  let oldText: string;
  let text: string | null;
  let isOutdated: boolean;
  try {
    const stateRead = await file.stat({ bigint: true });
    const before = await file.readFile().catch(explainFetching(path));
    assertUtf8(path, before);
    const oldContent = before.toString("utf8");
    oldText = withoutMark(oldContent);
    text = revise(oldText, wasReplaced);
    if (text === null) return oldText;
    const content = Buffer.from(withMarkOf(oldContent, text));
    // Where no record can be written, the text is saved all the same, and needs the room that it took.
    await recordWrite(path, file, content, before).catch(() => forgetWrite(path).catch(() => {}));
    isOutdated = await hasChanged(file, stateRead);
    if (!isOutdated) {
      try {
        isOutdated = !(await replaceContent(file, content, before));
      } catch (error) {
        // A full disk still has room for this.
        await replaceContent(file, before, content)
          .then(() => forgetWrite(path))
          .catch(() => {});
        throw error;
      }
    }
    if (isOutdated) await forgetWrite(path).catch(() => {});
    else {
      if (isLongWrite(content, before)) handToDisk(path);
      else await forgetWrite(path).catch(() => {});
      isOutdated = await isReplaced(path, file, content);
      wasReplaced ||= isOutdated;
    }
  } finally {
    await file.close();
  }
  if (isOutdated) return reviseText(path, revise, { isMadeAnew, wasReplaced });
  await textWritten(path, text);
  return oldText;
}

/** Whether another program has written since the file was read, which the new text doesn't know of. */
async function hasChanged(file: FileHandle, { mtimeNs, size }: BigIntStats): Promise<boolean> {
  const now = await file.stat({ bigint: true });
  return now.size !== size || now.mtimeNs !== mtimeNs;
}

/** Whether another program has just put a new file there: then the text went into the old one. */
async function isReplaced(path: string, file: FileHandle, content: Buffer): Promise<boolean> {
  const [{ ino, nlink }, present] = await Promise.all([file.stat(), stat(path).catch(() => null)]);
  if (!present) return nlink === 0; // else it has another name now, and the text with it
  if (present.ino === ino) return false;
  const found = await readBytes(path).catch(() => null);
  return !found?.equals(content); // some disks give a file another number at each look
}

/** Makes a new note; fails with "EEXIST", and changes nothing, when something has this path. */
export async function createText(path: string, text: string): Promise<void> {
  assertPossibleName(basename(path));
  const file = await open(path, "wx");
  try {
    await file.writeFile(text);
  } catch (error) {
    // A full disk still has room for the name, and an empty file would pass for a note.
    await rm(path, { force: true }).catch(() => {});
    throw error;
  } finally {
    await file.close();
  }
  await textWritten(path, text);
}

/** Puts a new file with this text in a note's place, or where none is, in one step. */
export async function replaceText(path: string, text: string): Promise<void> {
  const before = await readBytes(path, "utf8").catch(() => "");
  await atomicWriteFile(path, withMarkOf(before, text));
  await forgetWrite(path).catch(() => {}); // of a write whose old text may just have been put back
  await textWritten(path, text);
}

/** By path, the latest text that the disk is still to take. */
const awaited = new Map<string, Promise<FileHandle>>();

/**
 * Has the disk itself take what was saved. The system may hold it back for half a minute, and a power cut
 * would leave zeros in its place. Nobody waits for it.
 */
export function handToDisk(path: string): void {
  const opening = open(path, "r+"); // at once, as it may be moved
  awaited.set(path, opening);
  const hand = async () => {
    const file = await opening;
    await file.datasync().finally(() => file.close());
    // In a turn, as the record may be that of another write by now. One that has ended is handed over, too.
    await inTurn(path, async () => {
      if (awaited.get(path) !== opening) return;
      awaited.delete(path);
      await forgetWrite(path);
    });
  };
  hand().catch(() => {}); // it is in the file all the same
}

/** Tells the next start what a crash within the write may leave behind. */
async function recordWrite(
  path: string,
  file: FileHandle,
  content: Buffer,
  before: Buffer,
): Promise<void> {
  // After a power cut nothing may be found that is older than the record's two texts.
  if (isLongWrite(content, before)) await file.datasync();
  await keepWrite(path, content, before);
}

/**
 * The file is never empty in between, as it would be if it were cut before it is written. Answers `false` when
 * another program has written a text of its own just behind: cut to this length, it would lose its end.
 */
async function replaceContent(file: FileHandle, content: Buffer, before: Buffer): Promise<boolean> {
  let written = 0;
  while (written < content.length) {
    const { bytesWritten } = await file.write(content, written, content.length - written, written);
    written += bytesWritten;
  }
  const { size } = await file.stat();
  if (size === content.length) return true;
  if (!(await beginsWith(file, content))) return false;
  // Else it is no rest of the old text, but what another program has just added.
  if (content.length < before.length) await file.truncate(content.length);
  return true;
}

async function beginsWith(file: FileHandle, content: Buffer): Promise<boolean> {
  const found = Buffer.alloc(content.length);
  let length = 0;
  while (length < found.length) {
    const { bytesRead } = await file.read(found, length, found.length - length, length);
    if (bytesRead === 0) return false;
    length += bytesRead;
  }
  return found.equals(content);
}

/** Follows each write of a note's text, in its turn: the watcher's word of it is no news. */
async function textWritten(path: string, text: string): Promise<void> {
  await noteOwnWrite(path, text);
  // After the answer to whoever waits for the write: a note of 200 KB takes the index some 10 ms.
  setImmediate(() => {
    linkIndex.noteWritten(path, text).catch((error) => {
      console.error("[study] post-write link-index rebuild failed", error);
    });
  });
}

/** Fails with words for the person where iCloud can't fetch a note. Node.js has no name for that. */
function explainFetching(path: string): (error: NodeJS.ErrnoException) => never {
  return (error) => {
    if (error.code !== "Unknown system error -11") throw error;
    const message = `iCloud can't fetch “${basename(path)}” now. Is this Mac online?`;
    throw new Error(message, { cause: error });
  };
}

function assertUtf8(path: string, content: Buffer): void {
  if (!isUtf8(content)) throw new NotUtf8Error(path, content);
}

export class NotUtf8Error extends Error {
  /** All but its last character, of which a part is missing: another program may still be writing. */
  readonly begunText: string | null;

  constructor(path: string, content: Buffer) {
    super(
      `"${basename(path)}" is not UTF-8 text, so it can't be read or changed here. ` +
        "Another editor can save it as UTF-8.",
    );
    try {
      const decoder = new TextDecoder("utf-8", { fatal: true });
      this.begunText = decoder.decode(content, { stream: true });
    } catch {
      this.begunText = null;
    }
  }
}
