/*
 * Plays a program that is killed and started again, to check that the new start removes just the
 * files still on record. Both starts share the folder on disk but no memory.
 */
import { access, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";

/** The module as a new start of the program has it. */
async function start() {
  // Drops the loaded modules, so the next import begins with an empty set of files. The folders
  // module is fresh as well and must be told its paths before the import below.
  vi.resetModules();
  const userData = join(folder, "user data");
  (await import("../frame/folders")).setAppFolders({ userData, documents: "", resources: "" });
  return import("./job-files");
}

const folder = await makeTemporaryFolder("file");
const isThere = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

test("what a killed program has made goes with the next start, and nothing else", async () => {
  const [left, finished, other] = ["left.wav", "finished.wav", "other.wav"].map((name) =>
    join(folder, name),
  ) as [string, string, string];
  for (const path of [left, finished, other]) await writeFile(path, "sound");
  const killed = await start();
  await killed.rememberFiles([left, finished]);
  await killed.removeFiles([finished]);
  // The path was struck off the record before, so this new file must survive.
  await writeFile(finished, "another one of that name");

  await (await start()).removeLeftFiles();
  expect(await Promise.all([left, finished, other].map(isThere))).toEqual([false, true, true]);
});
