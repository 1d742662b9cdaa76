/*
 * Sets up two studies side by side, one with a real hidden folder and one without, then plants
 * links or a pipe in the second and checks that reading or listing it takes nothing from the
 * first.
 */
import { execFileSync } from "node:child_process";
import { mkdir, readdir, symlink } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { getOrCreateConfig, readConfig } from "../sync/study-files";
import { readWorkspace } from "./layout-files";
import { listFiles } from "./tree";

let own: string;
let strange: string;

beforeEach(async () => {
  const folder = await makeTemporaryFolder();
  own = join(folder, "Own");
  strange = join(folder, "Strange");
  await getOrCreateConfig(own);
  await mkdir(strange);
});

test("a stranger's study that has the hidden folder of another one loses it, and that one nothing", async () => {
  // The third argument counts on Windows only, where a junction needs no special rights; other
  // systems ignore it.
  await symlink(join(own, ".quillmarsh"), join(strange, ".quillmarsh"), "junction");
  // The link leads to a config that exists, so anything but null would mean that it was followed.
  expect(await readConfig(strange)).toBeNull();
  await listFiles(strange);
  expect(await readdir(strange)).toEqual([]);
  expect(await readdir(join(own, ".quillmarsh"))).toEqual(["sync-config.json"]);
});

test("links and pipes in a hidden folder are no files of the study", async () => {
  await mkdir(join(strange, ".quillmarsh"));
  const config = ".quillmarsh/sync-config.json";
  await symlink(join(own, config), join(strange, config), "junction");
  // Windows has no mkfifo; there the file is simply missing, which reads as null too.
  if (process.platform !== "win32") {
    execFileSync("mkfifo", [join(strange, ".quillmarsh/workspace.json")]);
  }
  expect(await readConfig(strange)).toBeNull();
  expect(await readWorkspace(strange)).toBeNull(); // a pipe would never end
});
