/*
 * Tests the chapter pane beside a note: copying, inserting and dragging verses, highlights,
 * topics, badges, the place in a chapter, and search. Most tests begin with `openJohn`, which
 * opens `STUDY` and adds the locators of `toolsFor`; these are looked up afresh at each use, so
 * they may be made before the chapter is drawn. What is written into notes is checked in the file
 * on disk, by polling, since saving comes after the typing. The restart test hands the same
 * `folders` to a second program, and the test with two pages uses a browser on a program without a
 * window.
 */
import { readdir, readFile, rename } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { sharedBrowser } from "../harness/browser";
import { endAfterwards } from "../harness/endings";
import { finishTour, runProgram, startProgram } from "../harness/program";
import { makeStudy, openStudy, pickStudy } from "../harness/study";
import { makeTemporaryFolder } from "../harness/temporary-folder";

/** The machine may be busy. */
const PATIENTLY = { timeout: 20_000 };

const QUOTE = [
  "> Jesus wept.",
  "> Then said the Jews, Behold how he loved him!",
  "— [[John 11:35-36]] (KJV)",
].join("\n");

/** A note to the left, and John 11 to the right. */
const STUDY = {
  notes: { "Tears.md": "See John 11:33.\n\nAmen" },
  panes: [["Tears.md"], ["bible://John/11"]],
  focusedPane: 1,
};

/**
 * The study is found by its full path in a title, so a renamed one must be listed under its new
 * path to be opened here.
 */
async function reopenStudy(page: Page, study: string): Promise<void> {
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await page.getByTitle(study).click();
}

async function openJohn() {
  const program = await openStudy(STUDY);
  return { ...program, ...toolsFor(program.page), note: join(program.study, "Tears.md") };
}

function toolsFor(page: Page) {
  const verse = (number: number) => page.locator(`[data-verse="${number}"]`);
  return {
    verse,
    // Clicks and drags aim at the words, because a row also holds buttons, such as the badge of
    // verse 33.
    text: (number: number) => verse(number).locator("> div > span:last-child"),
    bar: page.getByRole("toolbar", { name: "Actions for" }),
    search: page.getByRole("searchbox", { name: "Search Scripture" }),
    lastLine: page.getByRole("textbox", { name: "Note text" }).getByText("Amen"),
    // Gives verse numbers as strings in the order of the page, whichever verse was highlighted
    // first.
    listHighlighted: () =>
      page
        .locator("[data-highlighted]")
        .evaluateAll((rows) => rows.map((row) => row.dataset.verse)),
  };
}

test("a run is copied, inserted at the caret and dragged into the note", async () => {
  const { page, text, bar, lastLine, note } = await openJohn();
  // The whole file is compared, so a blank line or a final newline too many fails as well.
  const expectNote = (written: string) =>
    expect.poll(() => readFile(note, "utf8"), PATIENTLY).toBe(written);
  await text(35).click();
  await text(36).click({ modifiers: ["Shift"] });
  await bar.getByRole("button", { name: "Copy" }).click();
  await page.getByText("Copied John 11:35-36 as a quote.").waitFor();

  await lastLine.click();
  await page.keyboard.press("End");
  await bar.getByRole("button", { name: "Insert into Tears" }).click();
  await page.getByText('Inserted John 11:35-36 into "Tears"').waitFor();
  // Typed without a click into the note: the button must have given the focus back and left the
  // caret right behind "(KJV)", ahead of the final newline.
  await page.keyboard.type("!");
  await expectNote(`See John 11:33.\n\nAmen\n\n${QUOTE}!\n`);

  await page.keyboard.press("Control+a");
  // The clipboard still holds the quote from the Copy button. Pasted over everything it must be
  // the bare quote, without the final newline that was there after inserting.
  await page.keyboard.press("Control+v");
  await expectNote(QUOTE);
  await page.keyboard.press("Control+a");
  await page.keyboard.type("Amen");
  // Verses 35 and 36 are still selected, so pulling at 36 brings both. The drop is one pixel from
  // the left edge of "Amen", which puts the quote before that word.
  await text(36).dragTo(lastLine, { targetPosition: { x: 1, y: 5 } });
  await expectNote(`${QUOTE}\n\nAmen`);
  await lastLine.click(); // after a drop the browser takes the press for held
  await page.keyboard.press("End");
  await page.keyboard.type("!");
  await expectNote(`${QUOTE}\n\nAmen!`);
});

test("who pulls at a verse that isn't selected writes on where they were in the note", async () => {
  const { page, text, lastLine, note } = await openJohn();
  await lastLine.click();
  await page.keyboard.press("End");
  const firstLine = await page.getByText("See John").boundingBox();
  await text(35).hover();
  await page.mouse.down();
  // The pull ends over the note's first line, in several small moves as a hand would make them.
  // Nothing may be dropped there and the caret may not move, so the "!" must still follow "Amen".
  await page.mouse.move((firstLine?.x ?? 0) + 20, (firstLine?.y ?? 0) + 5, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.type("!");
  await expect.poll(() => readFile(note, "utf8"), PATIENTLY).toBe(`${STUDY.notes["Tears.md"]}!`);
});

test("highlights are there after a restart, also when the study was renamed", async () => {
  const { text, bar, closeWindow, folders, study } = await openJohn();
  await text(35).click();
  await text(36).click({ modifiers: ["Shift"] });
  await bar.getByRole("button", { name: "Highlight" }).click();
  // The program has to be gone before its folder is renamed and before a second one starts on the
  // same `folders`.
  await closeWindow();
  const renamed = join(study, "../Tears and comfort");
  await rename(study, renamed);

  const { page } = await startProgram({ folders });
  await reopenStudy(page, renamed);
  const { verse, listHighlighted } = toolsFor(page);
  await verse(35).waitFor();
  expect(await listHighlighted()).toEqual(["35", "36"]);
});

test("two pages of one study highlight in turn", async () => {
  const study = await makeStudy(await makeTemporaryFolder(), STUDY);
  const { output } = await runProgram({ args: ["--no-window"] });
  await expect.poll(output).toContain("is ready");
  const [address = ""] = /http:\S+/.exec(output()) ?? [];
  const browser = await (await sharedBrowser()).newContext(); // its pages share their storage
  endAfterwards(() => browser.close());
  // The first page picks the folder and the second finds it listed, hence the function as a
  // parameter.
  const openPage = async (open: typeof pickStudy) => {
    const page = await browser.newPage();
    await page.goto(address);
    await finishTour(page);
    await open(page, study);
    return { page, ...toolsFor(page) };
  };
  const first = await openPage(pickStudy);
  const second = await openPage(reopenStudy);
  // Every turn builds on what the other page did last. If the second page stored 35 on top of what
  // it had read at its own start, 33 would be lost; the third turn asks the same of the first
  // page.
  const turns = [
    { own: first, other: second, verse: 33, highlighted: ["33"] },
    { own: second, other: first, verse: 35, highlighted: ["33", "35"] },
    { own: first, other: second, verse: 36, highlighted: ["33", "35", "36"] },
  ];
  for (const { own, other, verse, highlighted } of turns) {
    await own.page.bringToFront(); // a browser gives hidden tabs next to no time
    await own.text(verse).click(PATIENTLY);
    await own.bar.getByRole("button", { name: "Highlight" }).click();
    expect(await own.listHighlighted()).toEqual(highlighted);
    await other.page.bringToFront();
    await expect.poll(other.listHighlighted).toEqual(highlighted);
  }
});

test("a verse filed under a new topic makes one note, however often Enter is pressed", async () => {
  const { page, text, study } = await openJohn();
  await text(35).click();
  await page.keyboard.press("n");
  await page.getByRole("dialog", { name: "Add verse to topic" }).waitFor();
  await page.keyboard.type("Grief: ours");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter"); // leads on from the new note's title
  await page.getByText("Note created for John 11:35 in Grief: ours.").waitFor();
  await page.keyboard.type("Why?");

  // The folder's name is read from the disk, since it need not be spelled as "Grief: ours" was
  // typed. The file name and the `topics` entry are then held against it.
  const [topic = ""] = await readdir(join(study, "Topics"));
  const notes = await readdir(join(study, "Topics", topic));
  // Comparing the whole list is what shows that the second Enter made no second note.
  expect(notes).toEqual([`${topic} — John 11.35.md`]);
  const read = () => readFile(join(study, "Topics", topic, notes[0] ?? ""), "utf8");
  await expect
    .poll(read, PATIENTLY)
    .toBe(
      [
        "---",
        "verse: John 11:35",
        `topics: [${topic}]`,
        `created: ${new Date().toISOString().slice(0, 10)}`,
        "---",
        "",
        "# [[John 11:35]]",
        "",
        "> Jesus wept.",
        "— [[John 11:35]] (KJV)",
        "",
        "Why?",
      ].join("\n"),
    );
});

test("a badge opens the note that cites the verse", async () => {
  const { page, verse } = await openJohn();
  // The note is already open at the left, so a second title field is the sign that the badge has
  // opened it again.
  await verse(33).getByRole("button", { name: "1 note on this verse" }).click(PATIENTLY);
  await expect
    .poll(() => page.getByRole("textbox", { name: "Note title" }).count(), PATIENTLY)
    .toBe(2);
});

test("a chapter's tab keeps one's place, and a new one begins at the first verse", async () => {
  const { page, verse, text } = await openJohn();
  const openGenesis = async () => {
    await page.keyboard.press("Control+Shift+B");
    await page.getByRole("heading", { name: "Genesis 1" }).waitFor(PATIENTLY);
    // Verse 31 is the last of Genesis 1. Once it is there the chapter has its full length and can
    // be scrolled to verse 20 and measured.
    await text(31)
      .getByText("And God saw")
      .waitFor({ state: "attached", ...PATIENTLY });
  };
  const readTop = async (number: number) => (await verse(number).boundingBox())?.y;
  await verse(1).waitFor(PATIENTLY);
  await openGenesis();
  await verse(20).evaluate((row) => row.scrollIntoView());
  const top = await readTop(20);

  const tab = page.getByRole("tab", { name: "Genesis 1" });
  const john = page.getByText("Jesus wept");
  await page.getByRole("tab", { name: "John 11" }).click();
  // John's text shows that Genesis has really given way; otherwise the old position could be read
  // before the tab was changed at all.
  await john.waitFor({ state: "attached" });
  await tab.click();
  await expect.poll(() => readTop(20), PATIENTLY).toBe(top);

  await tab.click({ button: "middle" });
  await john.waitFor({ state: "attached" }); // until then the closed tab's text still stands there
  await openGenesis();
  // A chapter still scrolled to verse 20 would have its first verse above the window's top edge.
  expect(await readTop(1)).toBeGreaterThan(0);
});

test("a search leads to a verse in another book, and a common word doesn't hold up the typing", async () => {
  const { page, verse, search } = await openJohn();
  await search.click(PATIENTLY);
  await page.keyboard.type("and");
  await page.getByText("23867 verses").waitFor();
  await page.keyboard.type(", shibboleth");
  // Read at once, without polling: the letters typed while thousands of results come in must be in
  // the field already.
  expect(await search.inputValue()).toBe("and, shibboleth");
  await search.fill("shibboleth");
  // `exact` matters, as "1 verse" is also part of a text like "21 verses".
  await page.getByText("1 verse", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Judges 12:6" }).click();
  await page.getByRole("heading", { name: "Judges 12" }).waitFor();
  await expect.poll(() => verse(6).getAttribute("data-selected"), PATIENTLY).toBe("true");
  expect(await search.inputValue()).toBe("");
});
