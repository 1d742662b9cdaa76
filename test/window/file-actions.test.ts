/*
 * Checks that renaming, deleting and reconciling act rightly on notes that are open and have just
 * been typed in. openTopic builds the same starting state for the tests and returns a helper that
 * works the context menu of a row. The tests then look at both the tabs and the folders on disk,
 * because a late save could write a note back to its old path.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openStudy } from "../harness/study";

/**
 * Both names begin with the topic, which is the part that a rename replaces: "Grace — Romans 5.20"
 * becomes "Mercy — Romans 5.20".
 */
const FIRST = "Grace — Romans 5.20";
const SECOND = "Grace — Ephesians 2.8";

/** A study with one topic, both of its notes open, and a letter typed just now in the second. */
async function openTopic() {
  const paths = [FIRST, SECOND].map((name) => `Topics/Grace/${name}.md`);
  const notes = Object.fromEntries(paths.map((path) => [path, "words"]));
  const { page, study } = await openStudy({ notes });
  await page.getByRole("button", { name: "Show sidebar" }).click();
  const panel = page.locator("[data-tour=notes-library]");
  // The second note is opened last and so stays selected, which is why the typing below goes into
  // it. The first keeps the plain "words".
  for (const name of [FIRST, SECOND]) {
    await panel.getByText(name, { exact: true }).click();
    await page.getByRole("tab", { name, selected: true }).waitFor();
  }
  await page.getByRole("textbox", { name: "Note text" }).click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type(" and more");
  const choose = async (row: string, item: string) => {
    // The match is exact because "Grace" is also a part of both note names.
    await panel.getByText(row, { exact: true }).first().click({ button: "right" });
    await page.getByRole("menuitem", { name: item }).click();
  };
  return { page, study, choose };
}

test("a renamed topic takes its open notes along, with the words just typed", async () => {
  const { page, study, choose } = await openTopic();
  await choose("Grace", "Rename topic…");
  await page.keyboard.type("Mercy");
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "Mercy — Romans 5.20" }).waitFor();

  const moved = join(study, "Topics/Mercy/Mercy — Ephesians 2.8.md");
  await expect.poll(() => readFile(moved, "utf8")).toBe("words and more");
  // Another edit after the rename shows that the editor itself now saves to the new path. The
  // listing below then shows that neither save has made the Grace folder anew.
  await page.getByRole("textbox", { name: "Note text" }).click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type("!");
  await expect.poll(() => readFile(moved, "utf8")).toBe("words and more!");
  expect(await readdir(join(study, "Topics"))).toEqual(["Mercy"]);
});

test("a deleted note doesn't come back with the words just typed", async () => {
  const { page, study, choose } = await openTopic();
  await choose(SECOND, "Delete");
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Enter");
  // Of the two tabs only the one of the first note is left.
  await expect.poll(() => page.getByRole("tab").count()).toBe(1);
  await page.waitForTimeout(2000); // longer than a save waits
  expect(await readdir(join(study, "Topics/Grace"))).toEqual([`${FIRST}.md`]);
});

test("reconciling moves an open note to its new name, with the words just typed", async () => {
  const { page, study } = await openTopic();
  await mkdir(join(study, "Topics/Hope"));
  // The note lies in Grace but is named after Hope. Reconciling goes by the folder, so "Hope —
  // Psalm 1" is to become "Grace — Psalm 1" and stay where it is.
  await writeFile(join(study, "Topics/Grace/Hope — Psalm 1.md"), "words");
  await page.locator("[data-tour=notes-library]").getByText("Hope — Psalm 1").click();
  await page.getByRole("tab", { name: "Hope — Psalm 1", selected: true }).waitFor();
  await page.getByRole("textbox", { name: "Note text" }).click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type(" and more");
  await page.keyboard.press("Control+p");
  await page.keyboard.type("reconcile");
  await page.keyboard.press("Enter");
  await page.getByRole("tab", { name: "Grace — Psalm 1" }).waitFor();
  const moved = join(study, "Topics/Grace/Grace — Psalm 1.md");
  // The typed words must be in the renamed file, which on disk began as "words".
  await expect.poll(() => readFile(moved, "utf8")).toBe("words and more");
  await page.waitForTimeout(2000); // longer than a save waits
  expect(await readdir(join(study, "Topics/Grace"))).not.toContain("Hope — Psalm 1.md");
});

test("a deleted topic takes its open notes along, and none comes back", async () => {
  const { page, study, choose } = await openTopic();
  await choose("Grace", "Delete topic");
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Enter");
  await expect.poll(() => page.getByRole("tab").count()).toBe(0);
  // A save that was still due would have to make the Grace folder again, so the empty listing is
  // read only after this pause.
  await page.waitForTimeout(2000);
  expect(await readdir(join(study, "Topics"))).toEqual([]);
});
