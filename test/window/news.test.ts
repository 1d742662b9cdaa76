/*
 * Starts the program on folders prepared with an older last-seen version and checks when its news
 * appear. They must stay away on the start screen, open with the first study, and move the stored
 * version on.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startProgram } from "../harness/program";
import { pickStudy } from "../harness/study";
import { makeTemporaryFolder } from "../harness/temporary-folder";

test("after an update its news show with the first study, once", async () => {
  const home = await makeTemporaryFolder();
  const folders = { home, userData: join(home, "user data"), documents: join(home, "Documents") };
  const lastSeen = join(folders.userData, "last-seen-version");
  const study = join(folders.documents, "Study");
  for (const folder of [folders.userData, study]) await mkdir(folder, { recursive: true });
  await writeFile(lastSeen, "1.0.0");

  const { page } = await startProgram({ folders });
  const news = page.getByRole("dialog", { name: "What's new" });
  await page.getByRole("button", { name: "Begin a new study" }).waitFor();
  // Counting doesn't wait, so the start screen has to be up first for the zero to mean anything.
  expect(await news.count()).toBe(0);
  await pickStudy(page, study);
  await news.getByRole("listitem").first().waitFor();
  await page.keyboard.press("Enter"); // "Continue" has the focus
  await news.waitFor({ state: "detached" });
  // The expected number is written out here and has to change with the program's version.
  await expect.poll(() => readFile(lastSeen, "utf8")).toBe("1.9.7");
});
