import { readFileSync } from "node:fs";
import { inflateSync } from "node:zlib";

// The sources keep their text in compressed blocks, and beside them tables of records that are all
// of one size and hold little-endian numbers.

export function readRecords(file: string, recordBytes: number): Buffer[] {
  const table = readFileSync(file);
  return Array.from({ length: table.length / recordBytes }, (_, i) =>
    table.subarray(i * recordBytes, (i + 1) * recordBytes),
  );
}

/** Unpacks the blocks whose place and size stand in the records of `tableFile`. */
export function readBlocks(file: string, tableFile: string, recordBytes: number): Buffer[] {
  const packed = readFileSync(file);
  return readRecords(tableFile, recordBytes).map((record) => {
    const start = record.readUInt32LE(0);
    return inflateSync(packed.subarray(start, start + record.readUInt32LE(4)));
  });
}

export function withoutTags(markup: string): string {
  return markup.replace(/<[^>]*>/g, "");
}

export function joinBlanks(text: string): string {
  return text.replace(/\s+/g, " ");
}
