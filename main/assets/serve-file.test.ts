/*
 * Asks `serveFile` for files over real HTTP, so that status, headers, body and the closing of the
 * file are seen as a browser would see them. One server on a free local port serves a temporary
 * folder to all tests, and the path of a request is the file's path in that folder.
 */
import { readdir, readlink, truncate, writeFile } from "node:fs/promises";
import { createServer, get, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { beforeAll, expect, test, vi } from "vitest";
import { endAtLast } from "../../test/harness/endings";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { serveFile } from "./serve-file";

let folder: string;
let port: number;

beforeAll(async () => {
  folder = await makeTemporaryFolder("file");
  await writeFile(join(folder, "digits.MP4"), "0123456789");
  await writeFile(join(folder, "empty.opus"), "");
  // Too much to be sent before anyone reads it, so the file is still open when the last test
  // looks.
  await writeFile(join(folder, "long.webm"), Buffer.alloc(20_000_000));
  const server = createServer((request, response) => {
    serveFile(join(folder, request.url ?? ""), request, response).catch(() => {}); // given up
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  port = (server.address() as AddressInfo).port;
  // `close` alone would wait for connections that are still open.
  endAtLast(() => {
    server.close();
    server.closeAllConnections();
  });
});

/**
 * Resolves as soon as the headers are there; the body waits until the caller reads it.
 */
function ask(path: string, range?: string): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const headers = range ? { range } : {};
    get({ host: "127.0.0.1", port, path, headers }, resolve).on("error", reject);
  });
}

// A range "-4" counts from the end: it starts at 10 - 4 = 6. With "-0" the start is 10, just
// behind the last byte, hence 416. "5-3" and "lines" make no sense as ranges and get the whole
// file.
test.each([
  [undefined, 200, undefined, "0123456789"],
  ["bytes=0-", 206, "bytes 0-9/10", "0123456789"],
  ["bytes=3-5", 206, "bytes 3-5/10", "345"],
  ["bytes=8-99", 206, "bytes 8-9/10", "89"],
  ["bytes=-4", 206, "bytes 6-9/10", "6789"],
  ["bytes=-99", 206, "bytes 0-9/10", "0123456789"],
  ["bytes=10-", 416, "bytes */10", "the file is shorter"],
  ["bytes=-0", 416, "bytes */10", "the file is shorter"],
  ["bytes=5-3", 200, undefined, "0123456789"],
  ["lines=1-2", 200, undefined, "0123456789"],
])("of ten bytes the range %s is answered with %s", async (range, status, served, body) => {
  const response = await ask("/digits.MP4", range);
  expect(response.statusCode).toBe(status);
  expect(response.headers["content-range"]).toBe(served);
  expect(await text(response)).toBe(body);
});

test("a picture of which a cloud's folder has only the name is fetched", async () => {
  await writeFile(join(folder, "map.png"), "");
  await truncate(join(folder, "map.png"), 3); // has a size, but no place on the disk
  expect(await text(await ask("/map.png"))).toBe("\0\0\0");
});

test("names the type, whatever the case of the extension", async () => {
  expect((await ask("/digits.MP4")).headers["content-type"]).toBe("video/mp4");
  // With no bytes the last position would be -1, which a read stream does not accept as its end.
  const empty = await ask("/empty.opus");
  expect([empty.headers["content-type"], await text(empty)]).toEqual(["audio/ogg", ""]);
});

test("a folder or a missing file is not found", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  expect((await ask("/")).statusCode).toBe(404);
  expect((await ask("/none.png")).statusCode).toBe(404);
  // The folder can be looked up, but it is refused in the same `try` as the missing file, so both
  // are logged.
  expect(log).toHaveBeenCalledTimes(2);
});

// Only there can a process look up its own open files.
test.runIf(process.platform === "linux")("closes the file when nobody wants the rest", async () => {
  const openFiles = async () => {
    const handles = await readdir("/proc/self/fd");
    const paths = await Promise.all(
      handles.map((handle) => readlink(`/proc/self/fd/${handle}`).catch(() => "")),
    );
    return paths.filter((path) => path.startsWith(folder));
  };
  const response = await ask("/long.webm");
  expect(await openFiles()).toHaveLength(1);
  // The broken connection makes the pipeline fail, which closes the file a moment later, so the
  // next line has to wait.
  response.destroy();
  await vi.waitFor(async () => expect(await openFiles()).toEqual([]));
});
