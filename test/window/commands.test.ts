/*
 * Works a study of three notes by keyboard and menus, and checks the results both in the window
 * and in the study's folder. Each test opens its study through openNotes, which leaves the sidebar
 * shown, so rows can be clicked and the toggle starts from a known state. Several steps type
 * without a click before them, and so also prove that the focus went to the right place by itself.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openStudy } from "../harness/study";
import { listTrash } from "../harness/trash";

async function openNotes() {
  // Each note's text is its own name, so a file's content tells which note it came from.
  const program = await openStudy({
    notes: { "Ruth.md": "Ruth", "Boaz.md": "Boaz", "Naomi.md": "Naomi" },
  });
  await program.page.getByRole("button", { name: "Show sidebar" }).click();
  return program;
}

test("notes and commands are found by typing", async () => {
  const { page, study } = await openNotes();
  // Asks for the selected tab, as a note that merely stays open behind another would match too.
  const tab = (name: string) => page.getByRole("tab", { name, selected: true });
  for (const name of ["Naomi", "Boaz"]) {
    await page.keyboard.press("Control+o");
    await page.keyboard.type(name.toLowerCase());
    await page.keyboard.press("Enter");
    await tab(name).waitFor();
  }
  await page.locator(".cm-content:focus").waitFor();
  await page.keyboard.type("!");
  // The mark stands before the word because a note opened this way has its caret at the start.
  await expect.poll(() => readFile(join(study, "Boaz.md"), "utf8")).toBe("!Boaz");
  await page.keyboard.down("Control");
  // A second press without a release arrives as a key's automatic repeat. The toggle must ignore
  // it: if it counted, the sidebar would be hidden and shown again, and "Show sidebar" would not
  // appear.
  for (const _ of ["pressed", "held"]) await page.keyboard.down("\\");
  await page.keyboard.up("\\");
  await page.keyboard.up("Control");
  await page.getByRole("button", { name: "Show sidebar" }).waitFor();

  await page.keyboard.press("Control+p");
  await page.keyboard.type("study");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Open an existing folder" }).waitFor();
});

test("a note's menu duplicates it and puts it into the trash", async () => {
  const { page, study, folders, opened } = await openNotes();
  // Needs the exact name, or "Ruth" would also find the copy, "Ruth 1".
  const row = (name: string) => page.getByRole("button", { name, exact: true });
  const choose = async (item: string) => {
    await row("Ruth").click({ button: "right" });
    await page.getByRole("menuitem", { name: item, exact: true }).click();
  };
  await row("Ruth").click();
  await page.getByRole("tab", { name: "Ruth" }).waitFor();

  if (process.platform === "linux") {
    await choose("Show in folder"); // nobody has a Finder here
    await expect.poll(opened).not.toEqual([]);
  }
  await choose("Duplicate");
  await row("Ruth 1").waitFor();
  expect(await readFile(join(study, "Ruth 1.md"), "utf8")).toBe("Ruth");

  await choose("Delete");
  await page.getByRole("dialog", { name: 'Move "Ruth.md" to the system trash?' }).waitFor();
  await page.keyboard.press("Enter");
  await expect.poll(() => row("Ruth").count()).toBe(0);
  // Read once, without waiting: when the row is gone, the tab has to be gone too.
  expect(await page.getByRole("tab", { name: "Ruth" }).count()).toBe(0);
  if (process.platform === "linux") {
    // Looks into the trash of the program's own home folder, where the note must be listed with
    // the path it had in the study.
    expect(await listTrash(folders.home)).toEqual([join(study, "Ruth.md")]);
  }
});

test("topics are made and folders named from the keyboard", async () => {
  const { page, study } = await openNotes();
  await page.getByRole("button", { name: "Create a new topic" }).click();
  await page.keyboard.type("Living water");
  await page.keyboard.press("Enter");
  await page.getByText("Created topic “Living water”.").waitFor();

  await page.keyboard.press("Control+p");
  await page.keyboard.type("new folder");
  await page.keyboard.press("Enter");
  await page.getByText("Created folder “Untitled”.").waitFor();
  const tree = await page.evaluate((study) => window.api.study.listFiles(study), study);
  // Both folders have to come ahead of the three notes, so the first two entries are enough.
  expect(tree.children?.map(({ name }) => name).slice(0, 2)).toEqual(["Topics", "Untitled"]);
});
