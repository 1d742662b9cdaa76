/*
 * Checks that a download is unpacked on its way to the disk, is judged by the bytes that arrived,
 * and leaves no file behind when it fails.
 */
import { createHash } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { createGunzip, gzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { downloadFile } from "./download";

const TEXT = "In the beginning ".repeat(10_000);
const PACKED = gzipSync(TEXT);

/**
 * Cuts the bytes every 100, wherever that falls, as a network might.
 */
async function* arrive(bytes: Uint8Array) {
  for (let i = 0; i < bytes.length; i += 100) yield bytes.subarray(i, i + 100);
}

test("unpacks on the way, and judges the bytes as they arrived", async () => {
  const target = join(await makeTemporaryFolder(), "new/folder/text");
  const sizeBytes = await downloadFile({
    source: arrive(PACKED),
    unpack: createGunzip(),
    target,
    signal: new AbortController().signal,
    // Size and hash are those of the packed bytes, as they are taken before unpacking; the size
    // returned is that of the unpacked file.
    check: (arrived) =>
      expect(arrived).toMatchObject({
        receivedBytes: PACKED.length,
        sha256: createHash("sha256").update(PACKED).digest("hex"),
      }),
  });
  expect(sizeBytes).toBe(TEXT.length);
  expect(await readFile(target, "utf8")).toBe(TEXT);
});

// The failures strike at different steps: while unpacking, at the check when the partial file is
// complete, at the size limit (170,000 bytes against 1000), and through a signal aborted
// beforehand.
test.each([
  ["what can't be unpacked", { source: arrive(PACKED.subarray(0, -20)) }, "unexpected end of file"],
  [
    "what the check refuses",
    {
      source: arrive(PACKED),
      check() {
        throw new Error("not this one");
      },
    },
    "not this one",
  ],
  ["what unpacks to too much", { source: arrive(PACKED), maxBytes: 1000 }, "Download failed."],
  ["what nobody wants any more", { source: arrive(PACKED), signal: AbortSignal.abort() }, "abort"],
])("nothing stays of %s", async (_what, download, message) => {
  const folder = await makeTemporaryFolder();
  const { signal } = new AbortController();
  const target = join(folder, "text");
  // The row is spread last so that its own `signal` replaces the default one.
  const arriving = downloadFile({ unpack: createGunzip(), target, signal, ...download });
  await expect(arriving).rejects.toThrow(message);
  // Neither the target nor the partial file beside it may remain.
  expect(await readdir(folder)).toEqual([]);
});
