/*
 * Checks the stored last seen version, the facts about the program and the changelog, with a fresh
 * folder for each test and a fake desktop in place of the real one.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import packageFile from "../../package.json";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { createFakeDesktop } from "../host/fake";
import { setDesktop } from "../host/types";
import { getChangelog, getInfo, getLastSeenVersion, setLastSeenVersion } from "./app-info";
import { setAppFolders } from "./folders";

let folder: string;
beforeEach(async () => {
  folder = await makeTemporaryFolder();
  // "new" isn't created here, so the first `setLastSeenVersion` has to make the folder itself.
  setAppFolders({ userData: join(folder, "new"), documents: folder, resources: folder });
});

test("remembers which version's changes were seen", async () => {
  expect(await getLastSeenVersion()).toBeNull();
  await setLastSeenVersion("1.9.7");
  expect(await getLastSeenVersion()).toBe("1.9.7");
  // A file with nothing but white space counts as no version, the same as a missing file.
  await writeFile(join(folder, "new/last-seen-version"), " \r\n ");
  expect(await getLastSeenVersion()).toBeNull();
});

test("tells about the program, and has no changes to tell without their file", async () => {
  setDesktop(createFakeDesktop());
  expect(await getInfo()).toMatchObject({
    version: packageFile.version,
    browserEngineVersion: "131.0",
    shellVersion: "",
  });
  expect(await getChangelog()).toBe("");
  await writeFile(join(folder, "CHANGELOG.md"), "## 1.9.7");
  expect(await getChangelog()).toBe("## 1.9.7");
});
