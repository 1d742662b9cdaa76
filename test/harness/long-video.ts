import { open } from "node:fs/promises";

const SECONDS = 600;
/** What each second takes in the file. Most of it is nothing, and takes no room on the disk. */
const BYTES_PER_SECOND = 200_000;

/** Makes a WebM video of ten minutes and 120 MB from one picture, as a browser writes it to WebP. */
export async function writeLongVideo(path: string, webp: Buffer): Promise<void> {
  const webpFrame = webp.indexOf("VP8 ");
  const frame = webp.subarray(webpFrame + 8, webpFrame + 8 + webp.readUInt32LE(webpFrame + 4));
  const [width, height] = [frame.readUInt16LE(6), frame.readUInt16LE(8)];

  const seconds = Array.from({ length: SECONDS }, (_, i) => i);
  const describe = (firstSecondAt: number) =>
    Buffer.concat([
      element("1549a966", number("2ad7b1", 1_000_000), float("4489", SECONDS * 1000)),
      element(
        "1654ae6b",
        element(
          "ae",
          ...[number("d7", 1), number("73c5", 1), number("83", 1)],
          element("86", Buffer.from("V_VP8")),
          element("e0", number("b0", width), number("ba", height)),
        ),
      ),
      element(
        "1c53bb6b",
        ...seconds.map((i) => {
          const place = number("f1", firstSecondAt + i * BYTES_PER_SECOND);
          return element("bb", number("b3", i * 1000), element("b7", number("f7", 1), place));
        }),
      ),
    ]);
  const description = describe(describe(0).length);
  const start = Buffer.concat([
    element("1a45dfa3", element("4282", Buffer.from("webm"))),
    head("18538067", description.length + SECONDS * BYTES_PER_SECOND),
    description,
  ]);

  const file = await open(path, "wx");
  await file.write(start);
  for (const i of seconds) {
    const block = Buffer.concat([Buffer.from([0x81, 0, 0, 0x80]), frame]);
    const content = Buffer.concat([number("e7", i * 1000), element("a3", block)]);
    const cluster = head("1f43b675", BYTES_PER_SECOND - 12);
    const gap = head("ec", BYTES_PER_SECOND - cluster.length - content.length - 9);
    const place = start.length + i * BYTES_PER_SECOND;
    await file.write(Buffer.concat([cluster, content, gap]), 0, null, place);
  }
  await file.truncate(start.length + SECONDS * BYTES_PER_SECOND);
  await file.close();
}

/** An element of the format: its id, its length and what it holds. */
function element(id: string, ...content: Buffer[]): Buffer {
  const length = content.reduce((sum, part) => sum + part.length, 0);
  return Buffer.concat([head(id, length), ...content]);
}

function head(id: string, length: number): Buffer {
  const size = Buffer.alloc(8);
  size.writeBigUInt64BE(BigInt(length));
  size[0] = 1; // says that the length takes eight bytes
  return Buffer.concat([Buffer.from(id, "hex"), size]);
}

function number(id: string, value: number): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64BE(BigInt(value));
  return element(id, bytes);
}

function float(id: string, value: number): Buffer {
  const bytes = Buffer.alloc(8);
  bytes.writeDoubleBE(value);
  return element(id, bytes);
}
