/*
 * Installs and removes packs through the Resource Library dialog, against a server that the test
 * starts itself, and checks what is left on screen, in the study and in the trash. The server
 * comes first, because the program is started with its env. A pack must be offered before install
 * looks for its row. The install helper opens and closes the dialog itself, while remove needs it
 * open and leaves it open.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { chooseInDialog } from "../harness/dialogs";
import { startPackServer } from "../harness/pack-server";
import { BARLEY, offerNotes, offerTranslation } from "../harness/packs";
import { startProgram } from "../harness/program";
import { listTrash } from "../harness/trash";

async function openStudy() {
  const server = await startPackServer();
  const program = await startProgram({ env: server.env });
  const { page, folders } = program;
  const study = join(folders.documents, "Study");
  // The person's own note lies in Library/Harvest, where the pack's notes go too, so removing the
  // pack must not take the whole folder.
  await mkdir(join(study, "Library/Harvest"), { recursive: true });
  await writeFile(join(study, "Library/Harvest/Mine.md"), "My own");
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await chooseInDialog(page, study);
  await page.getByRole("button", { name: "Show sidebar" }).waitFor();
  const library = page.getByRole("dialog", { name: "Resource Library" });
  async function install(name: string): Promise<void> {
    await page.keyboard.press("Control+Shift+L");
    const row = library.getByRole("listitem").filter({ hasText: name });
    await row.getByRole("button", { name: /^Install/ }).click();
    await row.getByRole("button", { name: "Installed" }).waitFor();
    await page.keyboard.press("Escape");
    // Until the dialog is gone, the next keys would go to it and not to the study.
    await library.waitFor({ state: "detached" });
  }
  async function remove(name: string): Promise<void> {
    const row = library.getByRole("listitem").filter({ hasText: name });
    // Both presses at once: on a busy machine the second may come when the first has lapsed.
    await row.getByRole("button", { name: "Remove" }).dblclick();
    await library.getByText(`Removed ${name}`).waitFor();
  }
  return { ...program, server, study, library, install, remove };
}

test("a translation can be read in the chapter that is open, and leaves the built-in one behind", async () => {
  const { page, server, install, remove } = await openStudy();
  await page.keyboard.press("Control+Shift+B");
  await page.getByRole("tab", { name: "Genesis 1" }).waitFor();
  const text = { schema: "bible-v2", translation: "GLB" };
  offerTranslation(server);
  // One book with one chapter of one verse, which is enough for the open tab, Genesis 1.
  server.offer(
    { id: "bible.field", kind: "bible", name: "The Gleaner's Bible" },
    { ...text, books: { Genesis: [[{ text: "At first" }]] } },
  );
  await install("The Gleaner's Bible");
  await page.getByRole("button", { name: "KJV", exact: true }).click();
  await page.getByRole("option", { name: /Gleaner/ }).click();
  await page.getByText("At first").waitFor();

  await page.keyboard.press("Control+Shift+L");
  await remove("The Gleaner's Bible");
  await page.keyboard.press("Escape");
  // No one picks the KJV again: the open chapter has to fall back to it when its translation is
  // removed.
  await page.getByText("In the beginning God created").waitFor();
  await page.getByText("KJV", { exact: true }).first().waitFor();
});

test("words just typed in a pack's note lie in the trash when the pack goes, and nothing comes back", async () => {
  const { page, folders, server, study, install, remove } = await openStudy();
  offerNotes(server);
  await install("Harvest and threshing floor");
  await page.keyboard.press("Control+o");
  await page.keyboard.type("barley");
  await page.getByRole("option", { name: /Barley/ }).waitFor();
  await page.keyboard.press("Enter");
  const note = page.getByRole("textbox", { name: "Note text" });
  // Opens a second note, so that two tabs have to close when the pack goes.
  await note.getByText("Ruth the Moabite").click(); // follows the link
  await note.getByText("She came to Bethlehem").waitFor();
  await page.getByRole("tab", { name: "Barley" }).click();
  // A click goes to the middle of an element by default, which could hit the link and open another
  // note.
  await note.getByText("The first harvest").click({ position: { x: 5, y: 5 } }); // beside the link
  await page.keyboard.press("Control+End");
  await page.keyboard.type("My thoughts");
  await page.keyboard.press("Control+Shift+L");
  await remove("Harvest and threshing floor");
  // With the tabs gone, a save that was still waiting could write the note back, hence the pause
  // before the folder is read.
  await expect.poll(() => page.getByRole("tab").count()).toBe(0);

  await page.waitForTimeout(1500); // longer than a save waits
  expect(await readdir(join(study, "Library"), { recursive: true })).toEqual([
    "Harvest",
    "Harvest/Mine.md",
  ]);
  if (process.platform !== "linux") return; // elsewhere the trash is the person's own
  // The list is exact: of the pack's notes, only the one with typed words is kept in the trash.
  expect(await listTrash(folders.home)).toEqual([join(study, "Library/Harvest/Barley.md")]);
  const trash = join(folders.home, ".local/share/Trash/files");
  // The name is read from the folder, as a trash may store a file under another name than it had.
  const [name = ""] = await readdir(trash);
  // Compares the whole text, so neither the pack's words nor the ones typed just before the
  // removal may be missing.
  expect(await readFile(join(trash, name), "utf8")).toBe(`${BARLEY}My thoughts`);
});
