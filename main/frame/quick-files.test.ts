import { truncate, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { makeQuickReader } from "./quick-files";

/** Stands in for the time and a disk that takes long. */
const disk = vi.hoisted(() => ({ nowMs: 0, readMs: 0, poolReads: 0 }));
vi.mock("node:fs", async (load) => {
  const fs = await load<typeof import("node:fs")>();
  return {
    ...fs,
    readFileSync(...args: Parameters<typeof fs.readFileSync>) {
      disk.nowMs += disk.readMs;
      return fs.readFileSync(...args);
    },
    readFile(...args: Parameters<typeof fs.readFile>) {
      disk.poolReads++;
      fs.readFile(...args);
    },
  };
});

afterEach(() => vi.restoreAllMocks());

test.each([
  ["on the spot from a quick disk", 0.1, 0],
  ["in the pool once the disk has kept everybody waiting", 40, 8],
])("reads %s", async (_name, readMs, poolReads) => {
  const note = join(await makeTemporaryFolder(), "Ruth.md");
  await writeFile(note, "Gleaning");
  vi.spyOn(performance, "now").mockImplementation(() => disk.nowMs);
  Object.assign(disk, { readMs, poolReads: 0 });
  const read = makeQuickReader();
  for (let i = 0; i < 10; i++) expect(await read(note)).toBe("Gleaning");
  expect(disk.poolReads).toBe(poolReads);
  await expect(read(`${note}x`)).rejects.toThrow("ENOENT");
});

test.skipIf(process.platform === "win32")(
  "lets the pool fetch a file of which only the name is here",
  async () => {
    const note = join(await makeTemporaryFolder(), "Ruth.md");
    await writeFile(note, "");
    await truncate(note, 3); // has a size, but no place on the disk
    disk.poolReads = 0;
    expect(await makeQuickReader()(note)).toBe("\0\0\0");
    expect(disk.poolReads).toBe(1);
  },
);
