import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { makeFolder } from "./make-folder";

test("makes what is missing, also for several at once, and nothing in a file's place", async () => {
  const root = await makeTemporaryFolder();
  await Promise.all(["a/b/c", "a/b/d", "a/b/c"].map((path) => makeFolder(join(root, path))));
  await writeFile(join(root, "a/b/c/file"), "");
  await expect(makeFolder(join(root, "a/b/c/file"))).rejects.toThrow("EEXIST");
  await expect(makeFolder(join(root, "a/b/c/file/below"))).rejects.toThrow("ENOTDIR");
});

test.runIf(process.platform === "linux")(
  "gives up on a disk that can't have the name",
  async () => {
    await expect(makeFolder("/proc/Why?/deeper")).rejects.toThrow("ENOENT");
  },
);
