/*
 * Tests who gets the lock of a user-data folder, over real sockets and, for the crash, with a real
 * process. Every test has a fresh temporary folder, and `lockPath` makes the long one below it
 * when first asked. Nothing closes a server that listens here, so the tests keep apart by their
 * folders, not by a release.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { realpathSync } from "node:fs";
import { chmod, mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { enforceSingleInstanceOrQuit, handOver, type Launch, lockPath } from "./single-instance";

const second: Launch = { args: ["notes/Ruth 1.md", "--flag"], workingFolder: "/home/ann" };

let parent: string;
let folder: string;
beforeEach(async () => {
  parent = await mkdtemp(join(tmpdir(), "quillmarsh-test-"));
  // 40 signs five times make 200, more than the 103 bytes that a socket's path may have, so
  // outside Windows the lock moves to the folder in /tmp.
  folder = join(parent, "longer than the path of a socket may be ".repeat(5));
});
afterEach(async () => {
  // This lock lies in /tmp, out of reach of the next line. Asked after that one, `lockPath` would
  // make the folder again.
  if (process.platform !== "win32") await rm(await lockPath(folder), { force: true });
  await rm(parent, { recursive: true });
});

test.each([
  ["in its folder", () => parent],
  ["whose folder has a long path", () => folder],
])("a second launch %s reaches the first and prints what that one says", async (_name, find) => {
  const folder = find();
  const print = vi.spyOn(console, "log").mockImplementation(() => {});
  const launches: Launch[] = [];
  // `push` returns the new length: the first launch handed over gets the words, the next one
  // `null`, which prints nothing.
  const answer = async (launch: Launch) => (launches.push(launch) === 1 ? "I am here" : null);

  expect(await handOver(folder, second)).toBe(false);
  expect(await enforceSingleInstanceOrQuit(folder, second, answer)).toBe(true);
  expect(await enforceSingleInstanceOrQuit(folder, second, answer)).toBe(false);
  expect(await handOver(folder, second)).toBe(true);
  expect(launches).toEqual([second, second]);
  expect(print.mock.calls).toEqual([["I am here"]]);
  print.mockRestore();
});

test.skipIf(process.platform === "win32")("one launch follows a crashed program", async () => {
  const listen = `require("net").createServer().listen(process.argv[1], () => console.log("up"))`;
  const crashing = spawn(process.execPath, ["-e", listen, await lockPath(folder)]);
  await once(crashing.stdout, "data");
  crashing.kill("SIGKILL");
  await once(crashing, "exit");
  await stat(await lockPath(folder)); // it has left its socket behind

  const answer = async () => null;
  // All five meet the same leftover. One gets to listen; the others find the address in use, go
  // round again and hand over to it.
  const starts = Array.from({ length: 5 }, () =>
    enforceSingleInstanceOrQuit(folder, second, answer),
  );
  expect((await Promise.all(starts)).filter((isFirst) => isFirst)).toEqual([true]);
});

test.skipIf(process.platform === "win32")(
  "nobody else can take the first launch's place",
  async () => {
    expect(await lockPath(parent)).toBe(join(realpathSync(parent), "running"));
  },
);

test.skipIf(process.platform === "win32")("nobody else may look into the folder", async () => {
  const readMode = async () => ((await stat(folder)).mode & 0o777).toString(8);
  await lockPath(folder);
  expect(await readMode()).toBe("700");
  await chmod(folder, 0o755); // as earlier versions left it
  await lockPath(folder);
  expect(await readMode()).toBe("700");
});
