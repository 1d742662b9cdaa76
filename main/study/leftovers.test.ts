/*
 * Puts three files into a study, of which only the one with both a temporary name and a time
 * before this process started may be removed.
 */
import { randomUUID } from "node:crypto";
import { mkdir, readdir, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { removeLeftovers } from "./leftovers";

test("what a killed restore has left goes, and what is under way or the person's own stays", async () => {
  const study = await makeTemporaryFolder();
  await mkdir(join(study, "Sermons"));
  const left = `Sermons/Ruth.md.tmp.4711.1700000000000.${randomUUID()}`;
  const underWay = `Ruth.md.tmp.4711.1700000000000.${randomUUID()}`;
  for (const name of [left, underWay, "Sermons/Ruth.md.tmp"])
    await writeFile(join(study, name), "");
  // Sets the time to one second after the start of 1970, well before this process began.
  // Ruth.md.tmp is just as old, but its name lacks the numbers and the id, so it stays.
  for (const name of [left, "Sermons/Ruth.md.tmp"]) await utimes(join(study, name), 1, 1);
  await removeLeftovers(study);
  expect((await readdir(study, { recursive: true })).sort()).toEqual(
    [underWay, "Sermons", join("Sermons", "Ruth.md.tmp")].sort(),
  );
});
