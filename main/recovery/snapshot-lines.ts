import { open } from "node:fs/promises";

const LINE_FEED = 0x0a;
const BLOCK_SIZE = 256 * 1024;
// How a line begins and ends that this program has written.
const LINE_START_RE = /^\{"ts":"([^"\\]*)","hash":"[^"\\]*","content":"/;
const LINE_START_SIZE = 160;
// No quote inside a text stands without a backslash, so a line cut short doesn't end like this.
const LINE_END_RE = /[^\\]"\}$/;
const LINE_END_SIZE = 3;

/** One line of a snapshot file: a note's whole text at a time. */
export interface SnapshotEntry {
  ts: string;
  /** "sha256:" and the hexadecimal digits of the content's hash. */
  hash: string;
  content: string;
  /** Only where the file's name is too short to tell it. */
  relativePath?: string;
}

/** The snapshots of a file, the oldest first. Lines that are none, such as one cut short, don't count. */
export async function* readJsonlEntries(file: string): AsyncGenerator<SnapshotEntry> {
  for await (const line of readLines(file)) {
    const entry = parseEntry(line);
    if (entry) yield entry;
  }
}

/** The latest snapshot of a file, read from its end, as such files grow by 20 MB a day. */
export async function readLastEntry(file: string): Promise<SnapshotEntry | null> {
  for await (const line of readLinesBackwards(file)) {
    const entry = parseEntry(line);
    if (entry) return entry;
  }
  return null;
}

/** The snapshot in a line; `null` when there is none. */
export function parseEntry(line: Buffer): SnapshotEntry | null {
  try {
    const value: unknown = JSON.parse(line.toString());
    return isSnapshotEntry(value) ? value : null;
  } catch {
    return null;
  }
}

/**
 * When the snapshot in a line was taken; `null` when there is none. As a rule it takes no look at the
 * text between the line's beginning and its end, which may be long.
 */
export function readTs(line: Buffer): string | null {
  const [, ts] = LINE_START_RE.exec(line.toString("latin1", 0, LINE_START_SIZE)) ?? [];
  const end = line.toString("latin1", Math.max(0, line.length - LINE_END_SIZE));
  return ts !== undefined && LINE_END_RE.test(end) ? ts : (parseEntry(line)?.ts ?? null);
}

/**
 * The lines of a file; none when there is no file. Only one is in memory at a time, so each is good
 * until the next is asked for. Only line feeds end them: a note's text may hold other line
 * separators, which JSON leaves as they are.
 */
export async function* readLines(path: string): AsyncGenerator<Buffer> {
  const file = await openIfThere(path);
  if (!file) return;
  try {
    let buffer = Buffer.allocUnsafe(BLOCK_SIZE);
    let size = 0; // of what is read and not yet handed out: the beginning of a line
    for (;;) {
      const { bytesRead } = await file.read(buffer, size, buffer.length - size);
      if (bytesRead === 0) break;
      const block = buffer.subarray(0, size + bytesRead);
      let start = 0;
      let end = block.indexOf(LINE_FEED, size);
      while (end >= 0) {
        yield block.subarray(start, end);
        start = end + 1;
        end = block.indexOf(LINE_FEED, start);
      }
      size = block.length - start;
      if (size === buffer.length) buffer = Buffer.concat([buffer], 2 * size);
      else buffer.copyWithin(0, start, block.length);
    }
    if (size > 0) yield buffer.subarray(0, size);
  } finally {
    await file.close();
  }
}

/** Adds a line. One that an earlier crash has cut short is ended first, or both would be lost. */
export async function appendLine(path: string, line: string): Promise<void> {
  const file = await open(path, "a+");
  try {
    const { size } = await file.stat();
    const last = Buffer.alloc(1, LINE_FEED);
    if (size > 0) await file.read(last, 0, 1, size - 1);
    await file.appendFile(last[0] === LINE_FEED ? `${line}\n` : `\n${line}\n`);
    await file.datasync(); // a snapshot that a power cut takes helps nobody
  } finally {
    await file.close();
  }
}

async function* readLinesBackwards(path: string): AsyncGenerator<Buffer> {
  const file = await openIfThere(path);
  if (!file) return;
  try {
    let pieces: Buffer[] = []; // of the line that begins in an earlier block
    let position = (await file.stat()).size;
    while (position > 0) {
      const size = Math.min(BLOCK_SIZE, position);
      position -= size;
      let block = Buffer.alloc(size);
      await file.read(block, 0, size, position);
      let end = block.lastIndexOf(LINE_FEED);
      while (end >= 0) {
        yield Buffer.concat([block.subarray(end + 1), ...pieces]);
        pieces = [];
        block = block.subarray(0, end);
        end = block.lastIndexOf(LINE_FEED);
      }
      pieces.unshift(block);
    }
    yield Buffer.concat(pieces);
  } finally {
    await file.close();
  }
}

async function openIfThere(path: string) {
  try {
    return await open(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw error;
  }
}

function isSnapshotEntry(value: unknown): value is SnapshotEntry {
  const { ts, hash, content } = (value ?? {}) as Partial<SnapshotEntry>;
  return [ts, hash, content].every((member) => typeof member === "string");
}
