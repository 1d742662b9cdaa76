import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { open, readFile, rm, truncate, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { appFolders } from "../frame/folders";
import { makeFolder } from "../frame/make-folder";
import { inTurn } from "./turns";

/**
 * A note that gets a shorter text is written in place and then cut. Should the program be killed in
 * between, the end of the old text stands behind the new one; this record tells the next start.
 */
interface UnfinishedCut {
  path: string;
  /** Of the new text, in bytes. */
  length: number;
  /** Of what the file says until the cut: the new text and the end of the old one. */
  hash: string;
}

/** From this length on, in bytes, the system may end a killed program in the midst of a write. */
export const LONG_TEXT = 100 * 1024;

/** A long text, such as a canvas with pictures. The record is one line, and both texts stand behind it. */
interface UnfinishedWrite {
  path: string;
  length: number;
  oldLength: number;
}

type FoundRecord = (UnfinishedCut | UnfinishedWrite) & { texts: Buffer };

/** Belongs into the turn of the write, before it begins. */
export async function recordCut(path: string, text: Buffer, oldEnd: Buffer): Promise<void> {
  const hash = hashOf(text, oldEnd);
  const cut: UnfinishedCut = { path: resolve(path), length: text.length, hash };
  await makeFolder(recordsFolder());
  await writeFile(recordOf(path), JSON.stringify(cut));
}

/** Takes the place of `recordCut` for a long text. */
export async function recordLongWrite(path: string, text: Buffer, before: Buffer): Promise<void> {
  const write: UnfinishedWrite = {
    path: resolve(path),
    length: text.length,
    oldLength: before.length,
  };
  await makeFolder(recordsFolder());
  await writeFile(recordOf(path), [`${JSON.stringify(write)}\n`, text, before]);
}

/** Follows every write: a record that was left behind must not outlive the text that it tells of. */
export async function forgetCut(path: string): Promise<void> {
  await rm(recordOf(path), { force: true });
}

/**
 * Cuts the notes that an earlier run could not, and writes the long ones to their end. It takes their turns
 * at once, so whoever asks for a note later meets it whole. One that says anything else has been written to
 * since, and stays.
 */
export function finishCuts(): void {
  for (const record of readRecords()) {
    inTurn(record.path, async () => {
      const content = await readFile(record.path);
      if (!("hash" in record)) await finishLongWrite(record, content);
      else if (hashOf(content) === record.hash) await truncate(record.path, record.length);
      await forgetCut(record.path);
    }).catch((error) => {
      // The record stays: the note's disk may be back at another start.
      console.warn("[study] could not read a note that may have to be cut", error);
    });
  }
}

/** Up to some place a torn file says the new text, and from there on the old one. */
async function finishLongWrite(
  { path, length, oldLength, texts }: UnfinishedWrite & { texts: Buffer },
  content: Buffer,
): Promise<void> {
  if (texts.length < length + oldLength) return; // killed before the write itself
  const [text, before] = [texts.subarray(0, length), texts.subarray(length)];
  let place = 0;
  while (place < content.length && content[place] === text[place]) place++;
  if (!content.subarray(place).equals(before.subarray(place))) return;
  const file = await open(path, "r+");
  try {
    await file.writeFile(text);
    await file.truncate(length);
  } finally {
    await file.close();
  }
}

function readRecords(): FoundRecord[] {
  const folder = recordsFolder();
  if (!existsSync(folder)) return [];
  return readdirSync(folder).flatMap((name) => {
    try {
      const content = readFileSync(join(folder, name));
      const lineEnd = content.indexOf("\n");
      const end = lineEnd < 0 ? content.length : lineEnd;
      return { ...JSON.parse(content.toString("utf8", 0, end)), texts: content.subarray(end + 1) };
    } catch {
      return []; // the program was killed as it wrote the record, and the note is untouched
    }
  });
}

function hashOf(...parts: Buffer[]): string {
  const hash = createHash("sha256");
  for (const part of parts) hash.update(part);
  return hash.digest("hex");
}

function recordOf(path: string): string {
  const name = createHash("sha256").update(resolve(path)).digest("hex").slice(0, 20);
  return join(recordsFolder(), `${name}.json`);
}

function recordsFolder(): string {
  return join(appFolders().userData, "unfinished-cuts");
}
