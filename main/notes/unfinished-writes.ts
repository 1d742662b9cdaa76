import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { open, readFile, truncate, writeFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { makeFolder } from "../frame/make-folder";
import { forgetRecord, listRecords, recordPath } from "../frame/records";
import { inTurn } from "./turns";

/**
 * A text is written in place, and then cut if it is shorter than the old one. A crash meanwhile leaves a
 * file that says the new text in some places and the old one in others. This record tells the next start.
 * It is one line, and both texts stand behind it.
 */
interface UnfinishedWrite {
  path: string;
  /** Of the new text, in bytes. */
  length: number;
  /**
   * Of the new text. An earlier version has kept none, or, without the texts, that of what the file says
   * until it is cut.
   */
  hash?: string;
}

type FoundRecord = UnfinishedWrite & { texts: Buffer };

/** Named by an earlier version, which kept only texts that had to be cut. */
const FOLDER = "unfinished-cuts";
/** From this length on, in bytes, the system may end a killed program in the midst of a write. */
const LONG_TEXT = 100 * 1024;
/** What a disk writes whole or not at all, in bytes. */
const SECTOR = 512;

/** Whether the disk takes so long for a write that a power cut may well come in between. */
export function isLongWrite(text: Buffer, before: Buffer): boolean {
  return Math.max(text.length, before.length) >= LONG_TEXT;
}

/** Belongs into the turn of the write, before it begins. */
export async function keepWrite(path: string, text: Buffer, before: Buffer): Promise<void> {
  const isLong = isLongWrite(text, before);
  if (!isLong && text.length >= before.length) return; // written whole or not at all
  const write: UnfinishedWrite = { path: resolve(path), length: text.length, hash: hashOf(text) };
  const record = recordPath(recordOf(path));
  await makeFolder(dirname(record));
  await writeFile(record, [`${JSON.stringify(write)}\n`, text, before], { flush: isLong });
}

/** Follows every write: a record that was left behind must not outlive the text that it tells of. */
export async function forgetWrite(path: string): Promise<void> {
  await forgetRecord(recordOf(path));
}

/**
 * Writes to their end the texts that an earlier run could not. It takes their turns at once, so whoever
 * asks for a note later meets it whole. One that says anything else has been written to since, and stays.
 */
export function finishWrites(): void {
  for (const record of readRecords()) {
    inTurn(record.path, async () => {
      await finishWrite(record, await readFile(record.path));
      await forgetWrite(record.path);
    }).catch((error) => {
      // The record stays: the note's disk may be back at another start.
      console.warn("[study] could not read a note that may have to be cut", error);
    });
  }
}

async function finishWrite(
  { path, length, hash, texts }: FoundRecord,
  content: Buffer,
): Promise<void> {
  if (hash === hashOf(content)) return truncate(path, length);
  const [text, before] = [texts.subarray(0, length), texts.subarray(length)];
  if (text.length < length || (hash ?? hashOf(text)) !== hashOf(text)) return; // killed before the write
  if (!isTorn(content, text, before)) return;
  const file = await open(path, "r+");
  try {
    await file.writeFile(text);
    await file.truncate(length);
    await file.datasync();
  } finally {
    await file.close();
  }
}

/**
 * Whether a crash may have left this of a write: each part says the new text up to some place, and from there
 * on the old one, or zeros that the disk has in place of what it hasn't taken yet.
 */
function isTorn(content: Buffer, text: Buffer, before: Buffer): boolean {
  const length = Math.max(text.length, before.length);
  if (content.length > length || content.length < Math.min(text.length, before.length)) {
    return false;
  }
  const written = Buffer.concat([text, before.subarray(text.length)]);
  const unwritten = Buffer.concat([before], length); // with zeros at its end
  const zeros = Buffer.alloc(SECTOR);
  for (let from = 0; from < content.length; from += SECTOR) {
    const to = Math.min(from + SECTOR, content.length);
    let place = from;
    while (place < to && content[place] === written[place]) place++;
    const rest = content.subarray(place, to);
    const isLeft =
      rest.equals(unwritten.subarray(place, to)) || rest.equals(zeros.subarray(0, rest.length));
    if (!isLeft) return false;
  }
  return true;
}

function readRecords(): FoundRecord[] {
  return listRecords(FOLDER).flatMap((name) => {
    try {
      const content = readFileSync(recordPath(name));
      const lineEnd = content.indexOf("\n");
      const end = lineEnd < 0 ? content.length : lineEnd;
      return { ...JSON.parse(content.toString("utf8", 0, end)), texts: content.subarray(end + 1) };
    } catch {
      return []; // the program was killed as it wrote the record, and the note is untouched
    }
  });
}

function hashOf(content: Buffer | string): string {
  return createHash("sha256").update(content).digest("hex");
}

function recordOf(path: string): string {
  return `${FOLDER}/${hashOf(resolve(path)).slice(0, 20)}.json`;
}
