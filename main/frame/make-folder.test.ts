/*
 * Makes real folders in a temporary place, many at once, and checks the errors where none can be
 * made.
 */
import { readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { makeFolder } from "./make-folder";

test("makes what is missing, also for several at once, and nothing in a file's place", async () => {
  const root = await makeTemporaryFolder();
  // As 300 is a multiple of 20, items i and i + 300 ask for the same path. That leaves 300 paths,
  // 15 under each of the 20 tops.
  const paths = Array.from({ length: 600 }, (_, i) => `${i % 20}/a/b/${i % 300}`);
  await Promise.all(paths.map((path) => makeFolder(join(root, path))));
  expect(await readdir(join(root, "7/a/b"))).toHaveLength(15);
  const path = join(root, "7/a/file");
  await writeFile(path, "");
  // The deeper ways climb up to the file itself, so all three name it.
  for (const way of ["", "below", "below/deeper"]) {
    await expect(makeFolder(join(path, way))).rejects.toThrow("“file” is a file");
  }
});

test.runIf(process.platform === "linux")(
  "gives up on a disk that can't have the name",
  async () => {
    await expect(makeFolder("/proc/Why?/deeper")).rejects.toThrow("named “Why?”");
  },
);
