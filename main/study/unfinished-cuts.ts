import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { mkdir, readFile, rm, truncate, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { appFolders } from "../frame/folders";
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

/** Belongs into the turn of the write, before it begins. */
export async function recordCut(path: string, text: Buffer, oldEnd: Buffer): Promise<void> {
  const hash = hashOf(text, oldEnd);
  const cut: UnfinishedCut = { path: resolve(path), length: text.length, hash };
  await mkdir(recordsFolder(), { recursive: true });
  await writeFile(recordOf(path), JSON.stringify(cut));
}

/** Follows every write: a record that was left behind must not outlive the text that it tells of. */
export async function forgetCut(path: string): Promise<void> {
  await rm(recordOf(path), { force: true });
}

/**
 * Cuts the notes that an earlier run could not. It takes their turns at once, so whoever asks for a
 * note later meets it whole. One that says anything else has been written to since, and stays.
 */
export function finishCuts(): void {
  for (const cut of readRecords()) {
    inTurn(cut.path, async () => {
      const content = await readFile(cut.path);
      if (hashOf(content) === cut.hash) await truncate(cut.path, cut.length);
      await forgetCut(cut.path);
    }).catch((error) => {
      // The record stays: the note's disk may be back at another start.
      console.warn("[study] could not read a note that may have to be cut", error);
    });
  }
}

function readRecords(): UnfinishedCut[] {
  const folder = recordsFolder();
  if (!existsSync(folder)) return [];
  return readdirSync(folder).flatMap((name) => {
    try {
      return JSON.parse(readFileSync(join(folder, name), "utf8"));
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
