/*
 * Drives the note editor with keys and clicks and checks that words reach the right file and the
 * keyboard stays where it belongs, through slow loading, changes from outside, renames and
 * closing. Most tests start with openRuth, which puts the caret at the end of the note and hands
 * back checks for the file on disk and for the lines on screen. To catch the program in the middle
 * of something, a test calls hold, acts, and then calls the function it got back. Saving and
 * drawing take time, so most results are polled.
 */
import { readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openStudy } from "../harness/study";

/** The machine may be busy. */
const PATIENTLY = { timeout: 20_000 };

/** The program with a study of one note, "Ruth", in one or two panes; with 0, one pane is empty. */
async function openRuth(text: string, { panes = 1 } = {}) {
  // One pane keeps the first entry and two keep both, so the same note stands twice. For 0 the
  // slice would leave no pane at all, which is why that case passes [[]] instead.
  const shown = [["Ruth.md"], ["Ruth.md"]].slice(0, panes);
  const program = await openStudy({
    notes: { "Ruth.md": text },
    panes: panes === 0 ? [[]] : shown,
  });
  const { page, study } = program;
  const path = join(study, "Ruth.md");
  const editor = page.getByRole("textbox", { name: "Note text" });
  await page.getByRole("toolbar", { name: "Workspace dock" }).waitFor();
  if (panes > 0) await page.locator(".cm-focused").waitFor(); // a study opens ready to go on in
  await page.keyboard.press("Control+End");
  const read = (name = "Ruth") => readFile(join(study, `${name}.md`), "utf8");
  return {
    ...program,
    path,
    keys: page.keyboard,
    editor,
    read,
    // A failed read turns into its error text, so polling goes on until the file is there. It also
    // lets a test expect a missing file, by giving the error as the text.
    expectFile: (text: string, name?: string) =>
      expect.poll(() => read(name).catch(String), PATIENTLY).toBe(text),
    // CodeMirror draws only the lines near the visible part, so this suits short notes. An empty
    // line counts as an empty string, just as split gives it.
    expectShown: (text: string, pane = 0) =>
      expect
        .poll(() => editor.nth(pane).locator(".cm-line").allTextContents(), PATIENTLY)
        .toEqual(text.split("\n")),
  };
}

test("a new note gets its name, Enter, and its first words", async () => {
  const { page, keys, editor, expectFile } = await openRuth("One");
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByRole("button", { name: "New note", exact: true }).click();
  const title = page.getByRole("textbox", { name: "Note title" });
  await expect.poll(() => title.inputValue(), PATIENTLY).not.toBe("Ruth");
  // The provisional title has to be selected before the typing starts, or "Naomi" would be added
  // to it instead of replacing it.
  await expect.poll(() => page.evaluate(() => `${getSelection()}`), PATIENTLY).not.toBe("");
  await keys.type("Naomi");
  await keys.press("Enter");
  await keys.type("See [[Ruth]].");
  await expectFile("See [[Ruth]].", "Naomi");

  await editor.getByText("Ruth", { exact: true }).click();
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Ruth");
  // Goes back to the note from which the link was followed; " Amen" then shows that the caret is
  // again at its end.
  await keys.press("Control+[");
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Naomi");
  await page.waitForTimeout(100); // the caret follows
  await keys.type(" Amen");
  await expectFile("See [[Ruth]]. Amen", "Naomi");
});

test("what one types while a found note opens is written there", async () => {
  const { page, study, keys, hold, expectFile, read } = await openRuth("One");
  await writeFile(join(study, "Naomi.md"), "");
  await keys.press("Control+o");
  // The file was written from outside, so the switcher must have noticed it before its name is
  // typed and Enter pressed.
  await page.getByRole("option", { name: "Naomi" }).waitFor();
  await keys.type("Naomi");
  // Until goOn is called Naomi can't finish opening, so the words are typed while Ruth may still
  // be on screen. They must wait for Naomi, and Ruth must stay "One".
  const goOn = hold();
  await keys.press("Enter");
  await keys.type("Call me Mara");
  goOn();
  await expectFile("Call me Mara", "Naomi");
  expect(await read()).toBe("One");

  // One that can't be read takes none, and the next note those that follow.
  await writeFile(join(study, "Noemi.md"), Buffer.from("No\xe9mi", "latin1"));
  await keys.press("Control+o");
  await page.getByRole("option", { name: "Noemi" }).waitFor();
  await keys.type("Noemi");
  await keys.press("Enter");
  await page.getByText("is not UTF-8 text").waitFor();
  // Closing the unreadable note brings Naomi back, with the caret still behind "Mara".
  await keys.press("Control+w");
  await page.locator(".cm-focused").waitFor();
  await keys.type("!");
  await expectFile("Call me Mara!", "Naomi");
});

test("two panes write one note, and each undoes its own words", async () => {
  const { editor, keys, expectFile, expectShown } = await openRuth("One.", { panes: 2 });
  await keys.type(" Left.");
  await editor.nth(1).click();
  await keys.press("Control+End");
  await keys.type(" Right.");
  await editor.nth(0).click();
  // " Right." is the later change, but it came from the other pane. Undo in the first pane must
  // skip it and take back " Left.", in both panes and in the file.
  await keys.press("Control+z");
  await expectShown("One. Right.", 0);
  await expectShown("One. Right.", 1);
  await expectFile("One. Right.");
});

test("another program's change comes in while one types", async () => {
  const { path, keys, read, expectShown, expectFile } = await openRuth("One\n\nTwo");
  await keys.type(" th");
  // The change falls between the two halves of "three". Whether the file already holds " th" at
  // this moment is open; the outcome must be the same either way.
  await writeFile(path, (await read()).replace("One", "One of them"));
  await keys.type("ree");
  await expectShown("One of them\n\nTwo three");
  await expectFile("One of them\n\nTwo three");
});

test("a note that can't be written says why, and is written when it can be", async () => {
  const { page, path, keys, expectFile, expectShown } = await openRuth("Noemi");
  // The file now holds bytes that aren't UTF-8. Saving over them would destroy them, so the
  // program must refuse and keep the words in the window.
  await writeFile(path, Buffer.from("No\xe9mi", "latin1"));
  await keys.type(" comes home");
  await page.getByText("is not UTF-8 text").waitFor();
  await page.getByRole("button", { name: "Close Ruth" }).click();
  // The tab must not close while its words are unsaved; the wait gives a wrong closing time to
  // show.
  await page.waitForTimeout(500);
  await expectShown("Noemi comes home");
  // The listener has to be there before the page is asked to close, or the question could come and
  // go unheard. Dismissing it keeps the window open.
  const question = page.waitForEvent("dialog");
  await page.close({ runBeforeUnload: true });
  await (await question).dismiss();
  // Read as latin1, each byte gives one character, so this shows that the bytes are untouched.
  expect(await readFile(path, "latin1")).toBe("No\xe9mi");

  // The file is readable again, and the waiting words must be saved without a press on "Try
  // again".
  await writeFile(path, "Noemi");
  await expectFile("Noemi comes home");
  await page.getByRole("button", { name: "Try again" }).waitFor({ state: "detached" });
});

test("a note whose file has gone is made anew only when asked", async () => {
  const { page, path, keys, expectFile } = await openRuth("One");
  await rm(path);
  await keys.type(" two");
  const saveAgain = page.getByRole("button", { name: "Save it again" });
  await saveAgain.waitFor();
  // Here the error is the expected text: typing alone must not have brought the file back.
  await expectFile(`Error: ENOENT: no such file or directory, open '${path}'`);
  await saveAgain.click();
  await expectFile("One two");
});

test("a study whose folder was renamed gets no second one with the old name", async () => {
  const { page, study, keys } = await openRuth("One");
  await rename(study, `${study} of 2026`);
  await keys.type(" two");
  await page.getByText("This study’s folder has gone.").waitFor();
  // Saving again would create the old folder anew beside the renamed one, so the button must not
  // be offered.
  expect(await page.getByRole("button", { name: "Save it again" }).count()).toBe(0);
  await page.getByRole("button", { name: "Close without saving" }).click();
  // The words thrown away must not have reached the renamed folder either.
  expect(await readFile(join(`${study} of 2026`, "Ruth.md"), "utf8")).toBe("One");
});

test("a note is renamed by its title while one types on", async () => {
  const { page, study, keys, hold, expectFile, expectShown } = await openRuth("One");
  // Both the saving of " two" and the renaming fall into the held time. " three" is typed before
  // it ends, " four" right after, and " five" once the tab has its new name.
  const goOn = hold();
  await keys.type(" two");
  await page.getByRole("textbox", { name: "Note title" }).fill("Naomi");
  await keys.press("Enter");
  await keys.type(" three");
  goOn();
  await keys.type(" four");
  await page.getByRole("tab", { name: "Naomi" }).waitFor();
  await keys.type(" five");
  // Undo and redo must still work after the rename, so the editor has to keep its history while
  // the path changes.
  await keys.press("Control+z");
  await keys.press("Control+y");
  await expectFile("One two three four five", "Naomi");
  await expectShown("One two three four five");
  // A late save to the old path would bring "Ruth.md" back and show up here.
  expect((await readdir(study)).sort()).toEqual([".quillmarsh", "Naomi.md"]);
});

test("a refused name gives way to the old one, and a verse is one that a file can have", async () => {
  const { page, study, keys, expectFile } = await openRuth("One");
  await writeFile(join(study, "Naomi.md"), "");
  const title = page.getByRole("textbox", { name: "Note title" });
  await title.selectText();
  // The text goes in at once, without a press of Enter, and the title turns the line break into a
  // space. "Naomi " must still count as the name that is taken.
  await keys.insertText("Naomi\n"); // as from the clipboard
  expect(await title.inputValue()).toBe("Naomi ");
  await keys.press("Enter");
  await page.getByText("Couldn't rename: A file with that name already exists").waitFor();
  expect(await title.inputValue()).toBe("Ruth");
  await title.fill("");
  // The press on the sidebar button must leave the keyboard in the title, since the next keys are
  // expected there.
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await keys.type("Naomi"); // which is still being typed when it is refused
  await page.getByRole("button", { name: "Hide sidebar" }).click();
  // The refusal of "Naomi" must not reset the field in the middle of typing, or "’s kin" would end
  // up behind the old name.
  await keys.type("’s kin");
  expect(await title.inputValue()).toBe("Naomi’s kin");
  // Windows allows no colon in a file name, so the verse is kept with a full stop in its place.
  await title.fill("Romans 8:28");
  await keys.press("Enter");
  await expect.poll(() => title.inputValue()).toBe("Romans 8.28");
  await expectFile("One", "Romans 8.28");
});

test("a title may ask, while a name from elsewhere stays until it is changed", async () => {
  const { page, study } = await openStudy({
    notes: { "Who?.md": "One", "Psalm 10.md": "", "Psalm 9.md": "" },
    panes: [["Who?.md"]],
  });
  const { keyboard } = page;
  const title = page.getByRole("textbox", { name: "Note title" });
  // Going into the title and out again without a change must not rename the file, even though a
  // newly typed title loses its question mark.
  await title.click();
  await page.getByText("One").click();
  await keyboard.press("End");
  await keyboard.type(" two");
  const read = (name: string) => readFile(join(study, name), "utf8").catch(String);
  await expect.poll(() => read("Who?.md"), PATIENTLY).toBe("One two");

  await title.fill("Who is my neighbour?");
  await keyboard.press("Enter");
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Who is my neighbour");
  await keyboard.press("Control+o");
  const listed = () => page.getByRole("option").locator("bdi").allTextContents();
  // Numbers are sorted by value; compared letter by letter, "Psalm 10" would come before "Psalm
  // 9".
  await expect.poll(listed, PATIENTLY).toEqual(["Psalm 9", "Psalm 10", "Who is my neighbour"]);
  // A colon in the search must not hide a note whose name has none.
  await keyboard.type("Who: is my neigh");
  await expect.poll(listed, PATIENTLY).toEqual(["Who is my neighbour"]);
});

test.each([
  ["tab", (page) => page.getByRole("button", { name: "Close Ruth" }).click()],
  ["study", (page) => page.getByRole("button", { name: "close", exact: true }).click()],
] as [string, (page: Awaited<ReturnType<typeof openRuth>>["page"]) => Promise<void>][])(
  "a %s closes right after a key, and the key is saved",
  async (_name, close) => {
    const { page, keys, hold, expectFile } = await openRuth("One");
    await page.getByRole("button", { name: "Show sidebar" }).click();
    await page.getByRole("textbox", { name: "Note text" }).click();
    await keys.press("Control+End");
    // The save is held until closing has been asked for, so the program can't drop the note before
    // the key is written.
    const goOn = hold();
    await keys.type(" two");
    await close(page);
    goOn();
    await page.getByRole("textbox", { name: "Note text" }).waitFor({ state: "detached" });
    await expectFile("One two");
  },
);

test("the window closes right after a key, and the key is saved", async () => {
  const { keys, closeWindow, read } = await openRuth("One");
  await keys.type(" two");
  await closeWindow();
  // Read once, without polling: after the window has closed, the file must already be complete.
  expect(await read()).toBe("One two");
});

test("Ctrl+E goes through the modes wherever the focus is, one at a time", async () => {
  const { page, keys, expectFile } = await openRuth("# One", { panes: 2 });
  const hints = page.getByText(/Press Ctrl\+E to switch view/);
  // Each pane has a hint that begins with its mode, so two equal words mean that both panes have
  // switched together.
  const readModes = async () => (await hints.allTextContents()).map((hint) => hint.split(" ")[0]);
  await expect.poll(readModes, PATIENTLY).toEqual(["Live", "Live"]);
  // Five presses lead once around and back to Live. Polling after each one shows that a press
  // moves on by a single step.
  for (const mode of ["Reading", "Mind", "Slides", "Source", "Live"]) {
    await keys.press("Control+e");
    await expect.poll(readModes, PATIENTLY).toEqual([mode, mode]);
  }
  await keys.type(" and two"); // focus and caret have come along
  await expectFile("# One and two");
  // Four presses end in Source, where undo must still know the words typed in Live.
  for (const mode of ["Reading", "Mind", "Slides", "Source"]) {
    await keys.press("Control+e");
    await expect.poll(readModes, PATIENTLY).toEqual([mode, mode]);
  }
  await keys.press("Control+z");
  await expectFile("# One");
});

test("the dock lies neither on the line that is written nor on the hint", async () => {
  const { page, keys } = await openRuth("One");
  await page.setViewportSize({ width: 1000, height: 480 });
  // Fifteen more lines fill the low window, so the line being written would come down to the dock
  // if nothing kept it clear.
  await keys.type("\nand another".repeat(15));
  // boundingBox gives null for what isn't visible; throwing then keeps the comparisons from
  // running on missing numbers.
  const readBox = async (place: Locator) => {
    const box = await place.boundingBox();
    if (!box) throw new Error("It is to be seen");
    return { ...box, right: box.x + box.width, bottom: box.y + box.height };
  };
  const hint = page.getByText(/Press Ctrl\+E to switch view/);
  const dock = await readBox(page.getByRole("toolbar", { name: "Workspace dock" }));
  // y grows downwards, so the line's lower edge must be less than the dock's upper one.
  expect((await readBox(page.locator(".cm-line").last())).bottom).toBeLessThan(dock.y);
  await expect.poll(async () => (await readBox(hint)).right).toBeLessThan(dock.x);

  await page.getByRole("button", { name: "Hide right sidebar" }).click();
  // With the sidebar hidden the hint must be wholly on the other side of the dock.
  await expect.poll(async () => (await readBox(hint)).x).toBeGreaterThan(dock.x + dock.width);
});

test("each view of a note begins with the line that the last one showed", async () => {
  const lines = Array.from(
    { length: 80 },
    (_, i) => `Line ${i}. ${"of many words ".repeat(i % 9)}`,
  );
  // The rows carry on the count, from 80 to 119, so one pattern finds the number in paragraphs and
  // table alike.
  const rows = Array.from({ length: 40 }, (_, i) => `| Line ${80 + i}. | ${i} |`).join("\n");
  const table = `| Name | Number |\n| --- | --- |\n${rows}`;
  const { page, keys } = await openRuth(
    `---\ntags: [a]\n---\n${lines.join("\n\n")}\n\n${table}\n\nAmen`,
  );
  const readTop = () =>
    page.evaluate(() => {
      const scroller = document.querySelector(".cm-scroller, .rv-container");
      const edge = scroller?.getBoundingClientRect().top ?? 0;
      const parts = Array.from(scroller?.querySelectorAll(".cm-line, .rv-prose > p, tr") ?? []);
      // A part counts when more than 4 pixels of it reach below the upper edge. Parts without a
      // number, such as empty lines, are passed over, and the first "Line" among the rest gives
      // the result; with none it is NaN.
      const inView = parts.filter((part) => part.getBoundingClientRect().bottom > edge + 4);
      const [, number] = /Line (\d+)/.exec(inView.map((part) => part.textContent).join("\n")) ?? [];
      return Number(number);
    });

  await page.locator(".cm-scroller").evaluate((scroller) => scroller.scrollTo(0, 2000));
  await page.waitForTimeout(100);
  const top = await readTop();
  // Makes sure that the note has really been scrolled, since at the very top each view would agree
  // anyway.
  expect(top).toBeGreaterThan(9);
  const showNext = async (view: string) => {
    await keys.press("Control+e");
    // Map and slides, which come behind the page to read, have no lines.
    const isNext = () => page.locator(`${view}, .markmap, [aria-label="Slides"]`).waitFor();
    // Goes on pressing while the map or the slides are shown and stops at the view asked for. From
    // Reading to Source this takes three presses.
    for (await isNext(); (await page.locator(view).count()) === 0; await isNext()) {
      await keys.press("Control+e");
      await page.waitForTimeout(100);
    }
  };
  // Starting from Live these are Reading, Source and Live again; the last two are both editors and
  // share a class.
  for (const view of [".rv-prose", ".cm-content", ".cm-content"]) {
    await showNext(view);
    await expect.poll(readTop, { message: view }).toBe(top);
  }
  await keys.press("Control+e");
  await page.getByRole("cell", { name: "Line 100." }).evaluate((cell) => cell.scrollIntoView());
  for (const view of [".cm-content", ".cm-content", ".rv-prose"]) {
    await showNext(view);
    // A row as Markdown has not quite the height that it has in a table.
    await expect
      .poll(async () => Math.abs((await readTop()) - 100), { message: view })
      .toBeLessThan(2);
  }
});

test("one types on at once, wherever the note came from", async () => {
  const { page, study, keys, expectFile } = await openRuth("One");
  await writeFile(join(study, "Naomi.md"), "");
  await keys.press("Control+p");
  await keys.type("reading mode");
  await keys.press("Enter");
  // The palette had the keyboard, so the page to read must take it when the palette closes; the
  // same holds for the editor below.
  await page.locator(".rv-container:focus").waitFor();
  await keys.press("Control+p");
  await keys.type("live preview");
  await keys.press("Enter");
  await page.locator(".cm-focused").waitFor();
  await keys.type(" two");
  await expectFile("One two");

  await keys.press("Control+o");
  await page.getByRole("option", { name: "Naomi" }).waitFor();
  await keys.type("Naomi");
  await keys.press("Enter");
  await page.getByRole("tab", { name: "Naomi", selected: true }).waitFor();
  await page.getByRole("tab", { name: "Ruth" }).click();
  // The click on the tab must bring the caret back behind " two", ready for the next word.
  await page.locator(".cm-focused", { hasText: "One two" }).waitFor();
  await keys.type(" three");
  await expectFile("One two three");

  // Enter on a tab reached by keyboard opens the note but leaves the focus among the tabs, unlike
  // a click, which passes it on to the note.
  await page.getByRole("tab", { name: "Ruth" }).focus();
  await keys.press("ArrowRight");
  await keys.press("Enter");
  await page.getByRole("tab", { name: "Naomi", selected: true }).waitFor();
  await keys.press("ArrowLeft"); // still goes through the tabs
  await keys.press("Enter");
  await page.getByRole("tab", { name: "Ruth", selected: true }).waitFor();
});

test("Find and Replace are as wide as each other, in a narrow pane too", async () => {
  const { page, keys } = await openRuth("One");
  await keys.press("Control+Shift+H");
  // A wide and a narrow window, as the fields may be laid out differently when there is less room.
  for (const width of [1600, 1100]) {
    await page.setViewportSize({ width, height: 700 });
    const [find, replace] = await Promise.all(
      ["Find", "Replace"].map((name) => page.getByRole("textbox", { name }).boundingBox()),
    );
    expect([replace?.x, replace?.width]).toEqual([find?.x, find?.width]);
  }
});

test("a press on a tab or on a note in the list takes the keyboard there", async () => {
  const { page, keys } = await openRuth("One");
  // Both locators ask for focus and content at once, so waiting for one proves that the keyboard
  // has arrived in the right place.
  const chapter = page.locator(":focus", { hasText: "In the beginning" });
  const note = page.locator(".cm-focused", { hasText: "One" });
  await keys.press("Control+Shift+B");
  await chapter.waitFor();
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByRole("list", { name: "Notes" }).getByRole("button", { name: "Ruth" }).click();
  await note.waitFor();
  await page.getByRole("tab", { name: "Genesis 1" }).click();
  await chapter.waitFor();
});

test("a note that is still loading leaves the keyboard to the switcher", async () => {
  // With an empty pane the editor's script isn't needed yet, so the first note opened has to fetch
  // it and can be held up there.
  const { page, study, keys, read, expectFile } = await openRuth("One", { panes: 0 });
  await writeFile(join(study, "Naomi.md"), "");
  const switcher = page.getByRole("dialog", { name: "Go to file…" });
  const open = async (name: string) => {
    await keys.press("Control+o");
    await page.getByRole("option", { name }).waitFor();
    await keys.type(name);
    await keys.press("Enter");
    await switcher.waitFor({ state: "detached" });
  };
  let release = () => {};
  // A Promise runs its function at once, so release is the real resolve long before it is called.
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // This must stand before the first note is opened, or the script would already be through.
  await page.route(/EditorPane.*\.js/, async (route) => {
    await released;
    await route.continue();
  });
  await open("Naomi");
  await keys.press("Control+o");
  await switcher.waitFor();
  release();
  await page.locator(".cm-content").waitFor();
  // Gives the editor, which has just come up behind the switcher, time to take the keyboard
  // wrongly.
  await page.waitForTimeout(200);
  await keys.type("Ruth");
  await keys.press("Enter");
  await page.locator(".cm-focused", { hasText: "One" }).waitFor();
  await keys.press("Control+End");
  await keys.type(" two");
  await expectFile("One two");
  // Had the editor taken the keyboard, "Ruth" would have been typed into this note.
  expect(await read("Naomi")).toBe("");
});

test("the keyboard stays where the person has put it while a note is read", async () => {
  const { page, study, keys, hold, expectFile } = await openRuth("One");
  await writeFile(join(study, "Naomi.md"), "");
  await writeFile(join(study, "Boaz.md"), "");
  await writeFile(join(study, "Obed.md"), "");
  const open = async (name: string) => {
    await keys.press("Control+o");
    await page.getByRole("option", { name }).waitFor();
    await keys.type(name);
    await keys.press("Enter");
  };
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByRole("button", { name: "Search", exact: true }).click();
  const field = page.getByRole("searchbox", { name: "Search notes…" });
  const title = page.getByRole("textbox", { name: "Note title" });
  await page.locator(".cm-content").click();
  let goOn = hold();
  await open("Naomi");
  // The person moves to the search field while Naomi is still held. When the note arrives it must
  // not pull the keyboard back, so "grace" belongs in the field.
  await field.click();
  goOn();
  await expect.poll(() => title.inputValue()).toBe("Naomi");
  await page.waitForTimeout(200);
  await keys.type("grace");
  expect(await field.inputValue()).toBe("grace");

  goOn = hold();
  await open("Boaz");
  // This time the palette is opened during the wait. It keeps the keyboard until Escape, which
  // passes it to the note that has arrived meanwhile.
  await keys.press("Control+p");
  goOn();
  await expect.poll(() => title.inputValue()).toBe("Boaz");
  await keys.press("Escape"); // gives the keyboard to the note
  await page.locator(".cm-focused").waitFor();
  await keys.type("Kinsman");
  await expectFile("Kinsman", "Boaz");

  goOn = hold();
  await open("Obed");
  // These keys come before the move to the search panel and belong to Obed, though the note
  // appears only later; the "s" typed after the move belongs to the field.
  await keys.type("Servant");
  await keys.press("Control+p");
  await keys.type("Show search panel");
  await keys.press("Enter");
  await field.and(page.locator(":focus")).waitFor();
  await keys.type("s");
  // Only the end is compared, as the field may still hold the earlier search.
  expect(await field.inputValue()).toMatch(/s$/);
  goOn();
  await expectFile("Servant", "Obed");
});

test("a table is made and filled from the keyboard, while a row comes in from elsewhere", async () => {
  const { page, path, keys, editor, read, expectFile } = await openRuth("Kin\n", { panes: 2 });
  await page.setViewportSize({ width: 1000, height: 400 }); // the menu has no room below
  await keys.type("/tab");
  await keys.press("Enter");
  // The new table has three headings and a row of three cells, so five steps lead from the first
  // to the sixth place, where "Moab" goes.
  for (let i = 0; i < 5; i++) await keys.press("Tab"); // from the first heading to the last cell
  await keys.type("Moab");
  // Two steps back lead to the first cell of the same row.
  await keys.press("Shift+Tab");
  await keys.press("Shift+Tab");
  await expect.poll(read, PATIENTLY).toContain("Moab");
  // The new row goes in above the one being written. The caret must move down with its own row, or
  // "Ruth" would land beside "Boaz".
  await writeFile(path, (await read()).replace("|  |  | Moab", "| Boaz |  |  |\n|  |  | Moab"));
  await editor.nth(1).getByText("Boaz").waitFor();
  await keys.type("Ruth");
  // Two steps reach the cell with "Moab"; the third leaves the last cell and makes a new row,
  // whose first cell takes "Naomi".
  for (let i = 0; i < 3; i++) await keys.press("Tab");
  await keys.type("Naomi");
  const rows = ["| Boaz |  |  |", "| Ruth |  | Moab |", "| Naomi |  |  |"].join("\n");
  await expectFile(`Kin\n\n| Column 1 | Column 2 | Column 3 |\n| --- | --- | --- |\n${rows}\n\n`);
});

test("a passage moves into a note of its own, and its link leads there", async () => {
  const { page, keys, expectFile } = await openRuth("See: the kinsman");
  // The first press selects "kinsman", the second adds "the ", so "See: " stays behind.
  for (let i = 0; i < 2; i++) await keys.press("Control+Shift+ArrowLeft");
  const toolbar = page.getByRole("toolbar", { name: "Selection actions" });
  await toolbar.getByRole("button", { name: "Move to new note" }).click();
  await page.getByRole("dialog", { name: "Name the new note" }).waitFor();
  await keys.type("Boaz");
  await keys.press("Enter");
  await page.getByText("Extracted into Boaz").waitFor();
  // The full stop shows that the caret stands right behind the new link in the old note.
  await keys.type(".");
  await expectFile("See: [[Boaz]].");
  await expectFile("the kinsman", "Boaz");
  await page.locator(".cm-wikilink").click();
  await page.getByRole("tab", { name: "Boaz", selected: true }).waitFor();
  await page.locator(".cm-focused", { hasText: "the kinsman" }).waitFor();

  await keys.press("Control+p");
  await keys.type("insert another");
  await keys.press("Enter");
  await page.getByRole("option", { name: "Ruth" }).waitFor();
  await keys.press("Enter");
  // The other note's text goes in at the caret, here the start of Boaz, with an empty line on
  // either side; that is where the leading line breaks come from.
  await expectFile("\n\nSee: [[Boaz]].\n\nthe kinsman", "Boaz");
});
