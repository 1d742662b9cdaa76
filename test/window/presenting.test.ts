/*
 * Takes notes through writing, reading, mind map and slides, and presents decks made from ticked
 * notes or from a topic. openNotes gives each test a study with the same four notes and the
 * helpers bound to its page. The steps build on each other: a key moves on from the slide or view
 * that the one before has left, so none can be dropped or swapped alone.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { chooseInDialog } from "../harness/dialogs";
import { openStudy } from "../harness/study";

/**
 * Ruth makes three slides: the title, the list, and Home with whatever is typed at the end. The
 * other notes make two each, a title and a line.
 */
const NOTES = {
  "Ruth.md": "# Ruth\n\n- kin of [[Boaz]]\n- gleans\n\n## Home\n",
  "Boaz.md": "# Boaz\n\nA kinsman",
  "Topics/Grace/Noah.md": "# Noah\n\nfound grace",
  "Topics/Grace/Abel.md": "# Abel\n\ngave the best",
};

async function openNotes() {
  const { page, study } = await openStudy({ notes: NOTES });
  await page.getByRole("toolbar", { name: "Workspace dock" }).waitFor();
  // Playwright ignores exact for a regular expression, so a pattern such as /^Grace/ may match a
  // longer name.
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  const slides = page.getByRole("region", { name: "Slides" });
  return {
    page,
    study,
    button,
    slides,
    keys: page.keyboard,
    async openNote(name: string) {
      await page.keyboard.press("Control+o");
      // Typed any sooner, the first letters could go into the open note.
      await page.getByRole("dialog").waitFor();
      await page.keyboard.type(name);
      await page.keyboard.press("Enter");
      await page.getByRole("tab", { name, selected: true }).waitFor();
    },
    /** Waits until a slide shows, by its place and some words of it. */
    async expectSlide(place: string, words: string) {
      await slides.getByText(place, { exact: true }).waitFor();
      await slides.getByText(words, { exact: true }).first().waitFor();
    },
  };
}

test("a note goes through all its views and comes back with the same words", async () => {
  const { page, study, keys, openNote, expectSlide, button } = await openNotes();
  await openNote("Ruth");
  await page.locator(".cm-content").click();
  await keys.press("Control+End");
  await keys.type("Bethlehem");
  // Each press goes one view further: reading, mind map, slides, the raw text, and then live
  // writing again.
  await keys.press("Control+e");
  await page.getByRole("article").waitFor();
  await keys.press("Control+e");
  const map = page.getByRole("region", { name: "Mind map" });
  await map.getByText("Home").waitFor();
  // Ruth, the two list items and Home. The typed word is a plain paragraph and gets no node.
  expect(await map.locator(".markmap-node").count()).toBe(4);

  await map.getByRole("link", { name: "Boaz" }).click();
  await page.getByRole("tab", { name: "Boaz", selected: true }).waitFor();
  // Going back has to bring the map again and not the view for writing.
  await button("Navigate back").click();
  await map.getByText("Home").waitFor();
  const leaf = map.locator(".markmap-node", { hasText: "gleans" });
  const ring = map.getByRole("button", { name: "Fold Ruth" });
  await ring.click();
  await leaf.waitFor({ state: "detached" }); // folded away
  // The ring folds by mouse and unfolds by keyboard, so both ways are tried.
  await ring.press("Enter");
  await leaf.waitFor();

  await button("Show right sidebar").click();
  await ring.click();
  await leaf.waitFor({ state: "detached" });
  const outline = page.getByRole("complementary").getByRole("button", { name: "Home" });
  await outline.click(); // unfolds what the heading is in
  await leaf.waitFor();

  await keys.press("Control+e");
  await expectSlide("1 / 3", "Ruth");
  // The same outline button that unfolded the map now leads to the slide of its heading.
  await outline.click();
  await expectSlide("3 / 3", "Home");
  await keys.press("PageUp");
  await keys.press("PageUp");
  await expectSlide("1 / 3", "Ruth");
  await keys.press("Space");
  await expectSlide("2 / 3", "kin of Boaz");
  await keys.press("PageDown");
  await expectSlide("3 / 3", "Bethlehem");
  await keys.press("Control+e");
  await page.getByText("# Ruth").waitFor();
  await keys.press("Control+e");
  await page.getByText("Live · Press").waitFor({ state: "attached" }); // the dock may lie there
  await keys.type("!"); // the caret is where it was
  // Compares the whole file: going through the views changed nothing, and the "!" stands right
  // behind the word typed at the start.
  await expect
    .poll(() => readFile(join(study, "Ruth.md"), "utf8"))
    .toBe(`${NOTES["Ruth.md"]}Bethlehem!`);
});

test("from the dock to the last slide by keyboard, in the order of the ticks", async () => {
  const { page, study, keys, button, expectSlide, openNote } = await openNotes();
  await openNote("Ruth");
  await page.locator(".cm-content").click();
  await keys.press("Control+End");
  await keys.type("Bethlehem"); // still to be written when the deck reads it
  await button("Present").focus();
  await keys.press("Enter");
  const chooser = page.getByRole("dialog", { name: "Present", exact: true });
  await chooser.getByText("Present — Ruth").waitFor();
  // One step back from where the chooser puts the keyboard lies the way to the composer, so this
  // depends on the order of its controls.
  await keys.press("Shift+Tab");
  await keys.press("Enter");
  const composer = page.getByRole("dialog", { name: "Present notes" });
  await composer.getByText("Tick notes in the order").waitFor();
  for (const name of ["Noah", "Ruth"]) {
    // Selects the word searched before, so that the next one replaces it.
    await keys.press("Control+a");
    await keys.type(name);
    // Enter ticks the first option, so the list must have caught up with the typed name.
    await composer.getByRole("option").first().getByText(name, { exact: true }).waitFor();
    await keys.press("Enter");
  }
  await composer.getByRole("button", { name: "Present 2 notes" }).waitFor();
  await keys.press("Tab");
  await keys.press("Enter");

  // Two slides of Noah and three of Ruth make five. Noah comes first because it was ticked first.
  await expectSlide("1 / 5", "Noah");
  for (const [place, words] of [
    ["2 / 5", "found grace"],
    ["3 / 5", "Ruth"],
    ["4 / 5", "gleans"],
    ["5 / 5", "Bethlehem"],
    ["5 / 5", "Bethlehem"],
  ] as const) {
    await keys.press("Space");
    await expectSlide(place, words);
  }
  await keys.press("Shift+Space");
  await expectSlide("4 / 5", "gleans");

  await button("Export to PowerPoint").click();
  await chooseInDialog(page, join(study, "Evening.pptx"));
  await page.getByText("Saved Evening.pptx").waitFor();
  // A .pptx file is a zip archive, and those begin with the letters PK.
  expect((await readFile(join(study, "Evening.pptx"))).subarray(0, 2).toString()).toBe("PK");
  await keys.press("ArrowLeft"); // the press on the button has left the keys to the slides
  await expectSlide("3 / 5", "Ruth");
});

test("a topic is presented from its menu, and keys elsewhere stay there", async () => {
  const { page, study, keys, button, expectSlide, openNote } = await openNotes();
  await button("Show sidebar").click();
  await button(/^Grace/)
    .first()
    .click({ button: "right" });
  await page.getByText("Open as slide deck").click();
  // Abel comes before Noah here, although NOTES has them the other way round.
  await expectSlide("1 / 4", "Abel");
  await keys.press("ArrowRight");
  await expectSlide("2 / 4", "gave the best");

  await openNote("Abel");
  // The deck stays open in its own tab while one of its notes gets another name.
  await page.getByRole("textbox", { name: "Note title" }).fill("Cain");
  await keys.press("Enter");
  await page.getByRole("tab", { name: "Cain", selected: true }).waitFor();
  await page.getByRole("tab", { name: "Grace" }).click();
  await expectSlide("1 / 4", "Cain"); // it has found the note under its new name
  await keys.press("ArrowRight");
  await expectSlide("2 / 4", "gave the best");

  await button("Hide sidebar").focus();
  // The button has the focus, so Space presses it and must not turn the slide.
  await keys.press("Space");
  await button("Show sidebar").waitFor();
  await keys.press("Control+p");
  await page.getByRole("dialog").waitFor();
  // This arrow belongs to the dialog. The deck still being at "2 / 4" afterwards shows that
  // neither key reached it.
  await keys.press("ArrowRight");
  await keys.press("Escape");
  await expectSlide("2 / 4", "gave the best");

  await page.reload(); // the deck goes with the window, its tab stays
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  // Found by its full path, which the entry carries as its title.
  await page.getByTitle(study).click();
  await page.getByText('"Grace" is no longer available').waitFor();
});
