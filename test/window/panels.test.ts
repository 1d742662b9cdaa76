/*
 * Works the sidebar's panels by mouse and keyboard: topics, notes, search and the books of
 * scripture. Rows are found through the accessible name of their list, and order is polled where
 * the panel may lag behind an action. To see what is kept, startAgain closes the window and starts
 * a program on the same folders. From then on only the page it returns can be used.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { copyFixtureStudy } from "../harness/fixture-study";
import { shareProgram, startProgram } from "../harness/program";
import { openStudy, pickStudy } from "../harness/study";

/** The program may be slow on a busy machine. */
const PATIENTLY = { timeout: 10_000 };

type Program = Awaited<ReturnType<typeof startProgram>>;

async function openPanels() {
  const program = await shareProgram();
  // A copy, so that dragging and renaming leave the fixture itself as it was.
  await pickStudy(program.page, await copyFixtureStudy(program.folders.documents));
  await program.page.getByRole("button", { name: "Show sidebar" }).click();
  return program;
}

/** Ends the program and opens the study once more. */
async function startAgain({ closeWindow, folders }: Program): Promise<Page> {
  // Must be over before the next start, so that both programs don't work on the same folders at
  // once.
  await closeWindow();
  const { page } = await startProgram({ folders });
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await page.getByRole("button", { name: "Fixture study" }).first().click();
  return page;
}

/**
 * Exact, because "Notes" would otherwise also match the list called "Notes found".
 */
const list = (page: Page, name: string) => page.getByRole("list", { name, exact: true });
/**
 * The name may be just a part of the button's: "Psalm 1" matches "Psalm 10" too, so callers add
 * first() where that matters.
 */
const note = (page: Page, topic: string, name: string) =>
  list(page, topic).getByRole("button", { name });
const readNotes = (page: Page, topic: string) =>
  list(page, topic).getByRole("button").allTextContents();
/**
 * Only the rows that can be unfolded carry aria-expanded, which keeps the notes inside a topic out
 * of the result.
 */
const readTopics = (page: Page) =>
  list(page, "Topics").locator("[aria-expanded]").allTextContents();

/** Drops a row on the upper or the lower half of another, as a hand does. */
async function drag(page: Page, row: Locator, target: Locator, half: "upper" | "lower") {
  await row.hover();
  await page.mouse.down();
  // Measured after the press, so the place is the one the row has during the drag. Without a box
  // the zeros lead away from the row, and the order checked afterwards won't come out.
  const { x, y, height } = (await target.boundingBox()) ?? { x: 0, y: 0, height: 0 };
  await page.mouse.move(x + 60, y + height / 2, { steps: 5 });
  // Ends 3 pixels inside the edge. For a row at y 100 with height 30, the pointer goes to 115
  // first, then to 103 for "upper" or 127 for "lower".
  await page.mouse.move(x + 60, y + (half === "upper" ? 3 : height - 3));
  await page.mouse.up();
}

test("notes and topics stay where they were dragged", async () => {
  const program = await openPanels();
  const { page } = program;
  await expect.poll(() => readTopics(page), PATIENTLY).toEqual(["Grace", "Prayer"]);
  // All four must be there before they are read, as the expected order is built from them.
  await expect.poll(() => readNotes(page, "Grace"), PATIENTLY).toHaveLength(4);
  const notes = await readNotes(page, "Grace");

  const [first = "", second = "", ...others] = notes;
  await drag(page, note(page, "Grace", first), note(page, "Grace", second), "lower");
  // From a, b, c, d, dropping a on the lower half of b gives b, a, c, d.
  const orderedNotes = [second, first, ...others];
  await expect.poll(() => readNotes(page, "Grace"), PATIENTLY).toEqual(orderedNotes);
  // A drop in another topic moves nothing: Grace keeps its four notes in their order.
  await drag(page, note(page, "Grace", first), note(page, "Prayer", "Matthew"), "upper");
  expect(await readNotes(page, "Grace")).toEqual(orderedNotes);

  // Below the middle of the whole topic, as its notes are a part of it.
  const [grace, prayer] = [list(page, "Topics").getByText("Grace", { exact: true }), "Prayer"];
  await drag(page, grace, page.getByRole("listitem").filter({ has: list(page, prayer) }), "lower");
  await expect.poll(() => readTopics(page), PATIENTLY).toEqual(["Prayer", "Grace"]);

  const again = await startAgain(program);
  await again.getByRole("button", { name: "Show sidebar" }).click();
  await expect.poll(() => readTopics(again), PATIENTLY).toEqual(["Prayer", "Grace"]);
  await expect.poll(() => readNotes(again, "Grace"), PATIENTLY).toEqual(orderedNotes);
});

test("a new note comes into view below hundreds of others", async () => {
  const names = Array.from({ length: 300 }, (_, i) => `Psalm ${i}.md`);
  const { page } = await openStudy({ notes: Object.fromEntries(names.map((name) => [name, ""])) });
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await note(page, "Notes", "Psalm 1").first().waitFor();
  await page.keyboard.press("Control+n");
  // The space between the current row and the window's lower edge. In a window 800 high, a row
  // ending at 790 gives 10, and one ending at 9000 gives -8200, which is out of view.
  const readEdge = () =>
    list(page, "Notes")
      .locator("[aria-current]")
      .evaluate((row) => innerHeight - row.getBoundingClientRect().bottom);
  await expect.poll(readEdge, PATIENTLY).toBeGreaterThan(0);
});

test("notes are found by a word, and both of one name by their folder", async () => {
  const { page } = await openPanels();
  await page.getByRole("button", { name: "Search", exact: true }).click();
  // No click on the field is needed, as opening the panel has to put the keyboard there.
  await page.keyboard.type("kinsman");
  const found = list(page, "Notes found").getByRole("button").first();
  expect(await found.locator("mark").first().textContent()).toMatch(/kinsman/i);
  const name = (await found.locator("strong").textContent()) ?? "";
  await found.click();
  await page.getByRole("tab", { name, selected: true }).waitFor();

  // The panel is open, and asked for again it takes the keyboard.
  await page.locator(".cm-content").click();
  await page.keyboard.press("ControlOrMeta+p");
  await page.keyboard.type("Show search");
  await page.keyboard.press("Enter");
  await page.keyboard.type("!");
  await expect.poll(() => page.getByRole("searchbox").inputValue(), PATIENTLY).toBe("kinsman!");

  await page.getByRole("toolbar").getByRole("button", { name: "Notes" }).click();
  // Both notes are called Outline, so only the folder in the button's name tells them apart, and
  // the text in the main area proves which one opened.
  for (const [folder, text] of [
    ["Jonah", "Nineveh"],
    ["Ruth", "Naomi"],
  ] as const) {
    await note(page, "Notes", `Outline ${folder}`).click();
    await page.getByRole("main").getByText(text).first().waitFor();
  }
});

test("a renamed note is found and opened under its new name", async () => {
  const { page } = await openPanels();
  await page.getByRole("button", { name: "Search", exact: true }).click();
  await page.keyboard.type("kinsman");
  // A locator looks up its rows anew at each use, so it also finds the list as it is after the
  // rename.
  const found = list(page, "Notes found").getByRole("button");
  await found.first().click();
  await page.getByLabel("Note title").fill("Redeemer");
  await page.keyboard.press("Enter");
  const renamed = found.filter({ hasText: "Redeemer.md" });
  await renamed.waitFor();

  // With its tab closed, the click below has to open the note from the search result and can't
  // just select a tab.
  await page.getByRole("button", { name: "Close Redeemer" }).click();
  await renamed.click();
  await page.getByRole("tab", { name: "Redeemer", selected: true }).waitFor();
  await page.locator(".cm-content", { hasText: /kinsman/i }).waitFor();
});

test("a search field that can't be seen takes no key", async () => {
  const program = await openPanels();
  const { page } = program;
  await page.getByRole("button", { name: "Search", exact: true }).click();
  // Search stays the chosen panel while the sidebar is hidden, and the program starts again in
  // that state.
  await page.getByRole("button", { name: "Hide sidebar" }).click();

  const again = await startAgain(program);
  await again.getByRole("button", { name: "Show sidebar" }).waitFor();
  // Had the hidden field taken these keys, they would stand beside "grace" at the end.
  await again.keyboard.type("no");
  await again.getByRole("button", { name: "Show sidebar" }).click();
  await again.keyboard.type("grace");
  expect(await again.getByRole("searchbox").inputValue()).toBe("grace");
});

test("a chapter opens from its book", async () => {
  const { page } = await openPanels();
  await page.keyboard.press("ControlOrMeta+p");
  await page.keyboard.type("Show Bible verses");
  await page.keyboard.press("Enter");
  // An abbreviation has to find the book, as "jn" is not a part of "John".
  await page.getByRole("searchbox", { name: "Search books of scripture" }).fill("jn");
  await page.getByRole("button", { name: "John 21", exact: false }).first().click();
  // Exact, so that no longer name containing "John 3" is taken.
  await page.getByRole("button", { name: "John 3", exact: true }).click();
  await page.getByRole("tab", { name: "John 3", selected: true }).waitFor();
});
