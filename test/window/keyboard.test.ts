/*
 * Types into real notes while the window is busy with something else, and reads the files to see
 * where each character went. The tests open a study with given notes and panes, act with mouse and
 * keyboard, and mostly type on without clicking back into a text, since putting the focus right is
 * the program's part. Where hold is used, what happens before its returned function is called
 * falls into the time in which a note is still being made or read. Files are polled because they
 * are written some time after the typing.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { openStudy } from "../harness/study";

/** The machine may be busy. */
const PATIENTLY = { timeout: 20_000 };

test("whoever writes goes on in their note after whatever is pressed around it", async () => {
  const { page, study } = await openStudy({
    notes: {
      "Ruth.md":
        "---\ntopics: [Grace]\ntags: [field, gate]\ndone: false\n---\n\n# Barley\n\nSee [[Boaz]].\n\nStart.",
      "Boaz.md": "Of [[Ruth]].",
      "Joel.md": "",
      "Naomi.md": "",
      "Obed.md": "",
      "Orpah.md": "",
      "Topics/Grace/Mercy.md": "",
      "Topics/Hope/Rest.md": "",
    },
    panes: [
      ["Ruth.md", "Boaz.md", "Naomi.md", "Obed.md"],
      ["Orpah.md", "Joel.md"],
      ["bible://Ruth/1"],
    ],
  });
  // Several steps click at fixed coordinates, such as 150, 760 for the left column and 1500, 850
  // for the right one. They hit those places only at this size.
  await page.setViewportSize({ width: 1600, height: 900 });
  const { keyboard } = page;
  // Found by "Start.", which stays in the text because everything is typed after it.
  const editor = page.locator(".cm-content", { hasText: "Start." });
  const dialog = page.getByRole("dialog");

  const button = (name: string | RegExp) =>
    page.getByRole("button", { name, exact: typeof name === "string" }).first();
  // Like the helpers below, this returns a function and does nothing yet. Locators look for their
  // element only when they are used, so steps can name rows and topics that don't exist until an
  // earlier step has run.
  const press = (name: string | RegExp) => () => button(name).click();
  const tab = (name: string) => page.getByRole("tab", { name, exact: true }).first();
  const pressOnTab = (action: string, name: string) => async () => {
    await tab(name).hover();
    await button(`${action} ${name}`).click();
  };
  const row = (name: string) =>
    page.getByRole("list", { name: "Notes" }).getByText(name, { exact: true });
  const topic = (name: string) =>
    page.getByRole("list", { name: "Topics" }).getByRole("button", { name, exact: true });
  const choose = (place: Locator, item: string) => async () => {
    await place.click({ button: "right" });
    await page.getByRole("menuitem", { name: item, exact: true }).click();
  };
  /** Opens a dialog, and leaves it again. */
  const leave = (open: () => Promise<void>) => async () => {
    await open();
    await dialog.waitFor();
    await keyboard.press("Escape");
  };
  const fill = (open: () => Promise<void>, name: string) => async () => {
    await open();
    await dialog.waitFor();
    await keyboard.type(name);
    await keyboard.press("Enter");
    // Enter may start work that keeps the dialog open for a while, and the sentence typed next
    // must not end up in its field.
    await dialog.waitFor({ state: "detached" });
  };

  // Each name is also the sentence typed after its step, so names must differ and may not contain
  // line breaks. Steps build on one another: the left column is opened before its rows are used,
  // "Orpah 1" is the duplicate made just before it is deleted, and "Joy" exists only after the
  // renaming.
  const steps: Record<string, () => Promise<unknown>> = {
    "closed a tab of another pane": pressOnTab("Close", "Orpah"),
    "closed the third pane": () => page.getByRole("button", { name: "Close pane" }).last().click(),
    "closed the last tab beside": pressOnTab("Close", "Joel"),
    "opened the left column": press("Show sidebar"),
    "closed a tab": pressOnTab("Close", "Naomi"),
    "closed one with the middle button": () => tab("Obed").click({ button: "middle" }),
    "pinned a tab": choose(tab("Boaz"), "Pin tab"),
    "unpinned it": pressOnTab("Unpin", "Boaz"),
    "looked at the menu of a tab": async () => {
      await tab("Boaz").click({ button: "right" });
      await keyboard.press("Escape");
    },
    "pressed beside a menu": async () => {
      await row("Orpah").click({ button: "right" });
      // Presses outside the menu, which is the other way to dismiss it besides Escape.
      await page.mouse.click(1500, 850);
    },
    "copied a path": choose(row("Orpah"), "Copy path"),
    "duplicated a note": choose(row("Orpah"), "Duplicate"),
    "deleted it": async () => {
      // choose only returns the action, so it is called at once here, and the confirmation
      // follows.
      await choose(row("Orpah 1"), "Delete")();
      await button("Move to trash").click();
    },
    "deleted none": leave(choose(row("Orpah"), "Delete")),
    "renamed no topic": leave(choose(topic("Hope"), "Rename topic…")),
    "renamed a topic": fill(choose(topic("Hope"), "Rename topic…"), "Joy"),
    "made a folder": choose(topic("Joy"), "New subfolder"),
    "made no topic": leave(press("New topic")),
    "made a topic": fill(press("New topic"), "Peace"),
    "closed a toast": () => button("Dismiss notification").click(),
    "closed all topics": press("Collapse all"),
    "opened them": press("Expand all"),
    "ticked a box": () => page.getByLabel("done", { exact: true }).click(),
    "removed a tag": press("Remove gate"),
    "removed a property": () =>
      page.getByRole("button", { name: "Remove property" }).last().click(),
    "folded the properties": press(/^Properties/),
    "unfolded them": press(/^Properties/),
    "folded the outline": press(/^Outline/),
    "folded the backlinks": press(/^Backlinks/),
    "had help": leave(press("Help & Guide")),
    "closed the help": async () => {
      await button("Help & Guide").click();
      await button("Close help").click();
    },
    "looked at the settings": leave(press("Settings")),
    "chose no command": leave(() => keyboard.press("Control+p")),
    "found no note": leave(() => keyboard.press("Control+o")),
    "changed the theme": press("Toggle theme"),
    "changed it back": press("Toggle theme"),
    "pressed a label": () => page.getByText("Topics", { exact: true }).first().click(),
    "pressed the left column": () => page.mouse.click(150, 760),
    "pressed the header": () => page.mouse.click(900, 6),
    "could not go back": () => button("Navigate back").click({ force: true }),
    "pressed the right column": () => page.mouse.click(1500, 850),
    "closed the right column": press("Hide right sidebar"),
    "opened it": press("Show right sidebar"),
    "split the pane and thought better": async () => {
      await button("Split pane").click();
      await page.getByRole("button", { name: "Close pane" }).last().click();
    },
    "searched all notes": async () => {
      await button("Search").click();
      await keyboard.type("Boaz");
      await button("Notes").click();
    },
    "closed the left column with the search in it": async () => {
      await button("Search").click();
      await keyboard.type("Boaz");
      await keyboard.press("Control+\\");
    },
    "closed the right column with a field in it": async () => {
      await page.getByRole("complementary").getByRole("textbox").last().click();
      // With Shift held, the backslash key yields "|", and Playwright wants the key by that name.
      await keyboard.press("Control+Shift+|");
    },
  };
  // The only click into the note by this test. From here on, every sentence gets there only if the
  // program gives the focus back, with the caret still at the end.
  await editor.click();
  await keyboard.press("Control+End");
  for (const [name, step] of Object.entries(steps)) {
    await step();
    await keyboard.type(` ${name}.`);
  }
  // Rebuilds the whole last line: "Start. closed a tab of another pane. closed the third pane."
  // and so on. A lost, doubled or misplaced character anywhere makes it differ.
  const written = ["Start", ...Object.keys(steps)].join(". ");
  // Only the last line is compared, since ticking the box and removing a tag and a property change
  // the lines at the top of the same file.
  const read = async () => (await readFile(join(study, "Ruth.md"), "utf8")).split("\n").at(-1);
  await expect.poll(read, PATIENTLY).toBe(`${written}.`);
}, 120_000);

test("a new note takes what is typed while it is made, and the one beside it what it is opened for", async () => {
  const { page, study, hold } = await openStudy({
    notes: { "Ruth.md": "Start.", "Naomi.md": "" },
    panes: [["Ruth.md"]],
  });
  const { keyboard } = page;
  // While there is no such file, the text of the error is compared instead, which can't equal the
  // expected words, so the polling goes on.
  const expectFile = (name: string, text: string) =>
    expect.poll(() => readFile(join(study, name), "utf8").catch(String), PATIENTLY).toBe(text);
  await page.locator(".cm-focused").waitFor();
  let goOn = hold();
  await keyboard.press("Control+n");
  // In the old note these keys would delete text, and the last two would cut all of it. That
  // Ruth.md still reads "Start." shows that they didn't reach it.
  for (const key of ["Backspace", "Delete", "Control+a", "Control+x"]) await keyboard.press(key);
  // The first line becomes the title and thereby the name of the file, and the other two become
  // its text.
  await keyboard.type("Thoughts\nOf barley.\nOf wheat.");
  goOn();
  await expectFile("Thoughts.md", "Of barley.\nOf wheat.");
  await expectFile("Ruth.md", "Start.");

  await page.getByRole("button", { name: "Show sidebar" }).click();
  const row = page.getByRole("list", { name: "Notes" }).getByText("Naomi", { exact: true });
  await row.click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open to the right" }).click();
  // Typed at once, without waiting for the new pane to show the note.
  await keyboard.type("Call me Mara.");
  await expectFile("Naomi.md", "Call me Mara.");

  // Naomi was opened in a pane to the right, so the text of Thoughts stays in view and can be
  // clicked while the next note is being made.
  goOn = hold();
  await keyboard.press("Control+n");
  await page.locator(".cm-content", { hasText: "Of wheat." }).click(); // who turns elsewhere stays there
  await keyboard.press("Control+End");
  await keyboard.type(" Of");
  goOn();
  // The new note does come to the front in its pane, but the caret stays where the writer went: "
  // Of" was typed before that and " oil." after it, and both belong in Thoughts.
  await page.getByRole("tab", { name: /, \d{4}$/, selected: true }).waitFor();
  await keyboard.type(" oil.");
  await expectFile("Thoughts.md", "Of barley.\nOf wheat. Of oil.");

  await keyboard.press("Control+o");
  await page.getByRole("option", { name: "Thoughts" }).waitFor();
  // Nothing is waited for between these keys. Control+Home, right after Enter, must already move
  // the caret in the chosen note, so that "Notes. " lands at its very start.
  for (const key of ["T", "h", "o", "Enter", "Control+Home"]) await keyboard.press(key);
  await keyboard.type("Notes. ");
  await expectFile("Thoughts.md", "Notes. Of barley.\nOf wheat. Of oil.");

  await keyboard.press("Control+Shift+N"); // its dialog stays until the note is there
  await page.getByRole("dialog").getByRole("button", { name: "Blank note" }).click();
  goOn = hold();
  await keyboard.press("Enter");
  await keyboard.type("Of Boaz.\nOf Obed.");
  goOn();
  const readNew = () => readFile(join(study, "Untitled.md"), "utf8").catch(String);
  // Unlike after Control+N, the first line typed here is no title: the note keeps the name
  // Untitled and has both lines below its heading. The pattern is open at the start, so something
  // may precede that heading.
  await expect.poll(readNew, PATIENTLY).toMatch(/# Untitled\n\nOf Boaz\.\nOf Obed\.$/);
});

test("a note that takes long to be made has all that is written meanwhile, by an input method too", async () => {
  const { page, study, hold } = await openStudy({
    notes: { "Ruth.md": "Start." },
    panes: [["Ruth.md"]],
  });
  const { keyboard } = page;
  const devtools = await page.context().newCDPSession(page);
  // Shows text as an input method does before it is confirmed, with the caret behind its first
  // character. A later Input.insertText replaces it with the final words.
  const compose = (text: string) =>
    devtools.send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  await page.locator(".cm-focused").waitFor();
  const goOn = hold();
  await keyboard.press("Control+n");
  await keyboard.type("Of ");
  await compose("路");
  await devtools.send("Input.insertText", { text: "路得" });
  // Holds the note back for five and a half seconds in the middle of its title, so what was typed
  // before has to outlast the pause.
  await sleep(5500);
  await keyboard.type(" in Moab\nShe met ");
  // This composition is still open when the note arrives. It must be carried over into the text,
  // where the full stop typed afterwards follows it: "She met 波."
  await compose("波");
  goOn();
  await page.getByRole("tab", { name: "Of 路得 in Moab", selected: true }).waitFor();
  await keyboard.type(".");
  const read = (name: string) => readFile(join(study, name), "utf8").catch(String);
  // The unconfirmed 路 was replaced, not added to: the title has 路得 once, followed by what was
  // typed after the pause.
  await expect.poll(() => read("Of 路得 in Moab.md"), PATIENTLY).toBe("She met 波.");
  expect(await read("Ruth.md")).toBe("Start.");
});

// The views to start from, each the only tab of its study, so no note is open when the new one is
// made.
test.each(["bible://John/3", "bible://John/3/16", "graph://all"])(
  "a new note takes its title where it brings another right column than %s",
  async (tab) => {
    const { page, study } = await openStudy({ panes: [[tab]] });
    await page.getByRole("tab").first().waitFor();
    await page.keyboard.press("Control+n");
    await page.keyboard.type("Fresh\nOf Boaz.");
    const read = () => readFile(join(study, "Fresh.md"), "utf8").catch(String);
    await expect.poll(read, PATIENTLY).toBe("Of Boaz.");
  },
);

test("a press beside the tabs of another pane turns to that", async () => {
  const { page, study } = await openStudy({
    notes: { "Ruth.md": "", "Boaz.md": "" },
    panes: [["Ruth.md"], ["Boaz.md"]],
  });
  await page.locator(".cm-focused").waitFor();
  // The element that directly follows a tab list, taken from the last pane, which is the one with
  // Boaz.
  const strip = page.getByRole("tablist").locator("+ *").last();
  // The position counts from the corner of the strip and is meant to lie past its single tab, so
  // that no tab is pressed.
  await strip.click({ position: { x: 200, y: 10 } });
  await page.keyboard.type("Of barley.");
  const read = () => readFile(join(study, "Boaz.md"), "utf8");
  await expect.poll(read, PATIENTLY).toBe("Of barley.");
  await page.keyboard.press("Control+n");
  // Boaz was the only tab there. A second one shows that new notes, too, now open in the pane that
  // was pressed.
  await expect.poll(() => strip.getByRole("tab").count(), PATIENTLY).toBe(2);
});

test("what is typed after a press on a link or a citation goes into the note behind it", async () => {
  const { page, study, hold } = await openStudy({
    notes: { "Ruth.md": "Of [[Boaz]].", "Boaz.md": "", "Naomi.md": "See Genesis 1:1." },
    panes: [["Ruth.md"]],
  });
  const typeInto = async (name: string, link: Locator) => {
    // The link has to be there before anything is held back, as it may itself depend on notes that
    // are still being read.
    await link.waitFor();
    const goOn = hold();
    await link.click();
    await page.keyboard.type("In Moab. ");
    goOn();
    // The typed words must come first in the note, before any text it already had: Naomi.md begins
    // "In Moab. See Genesis 1:1."
    await expect.poll(() => readFile(join(study, name), "utf8"), PATIENTLY).toMatch(/^In Moab\. /);
  };
  await typeInto("Boaz.md", page.locator(".cm-wikilink"));
  expect(await readFile(join(study, "Ruth.md"), "utf8")).toBe("Of [[Boaz]].");

  await page.keyboard.press("Control+Shift+B");
  // Naomi.md cites Genesis 1:1, so the open chapter offers this button at that verse. It leads to
  // the note like a link.
  await typeInto("Naomi.md", page.getByRole("button", { name: "1 note on this verse" }));
});

test("each note takes what is typed for it while it is read, as if it were there already", async () => {
  const { page, study, hold } = await openStudy({
    notes: { "Ruth.md": "Start.", "Boaz.md": "| a |\n| --- |", "Naomi.md": "Mara.", "Obed.md": "" },
    panes: [["Ruth.md"]],
  });
  const { keyboard } = page;
  const press = async (...keys: string[]) => {
    for (const key of keys) await keyboard.press(key);
  };
  const open = async (name: string) => {
    await press("Control+o");
    await keyboard.type(name);
    await page.getByRole("option", { name }).waitFor();
    await press("Enter");
  };
  const field = page.getByLabel("Loading…");
  const expectFile = (name: string, text: string) =>
    expect.poll(() => readFile(join(study, name), "utf8"), PATIENTLY).toBe(text);
  await page.locator(".cm-content").click();
  // Puts "Start." on the clipboard, to be pasted into a note that hasn't been read yet.
  await press("Control+a", "Control+c");

  const goOn = hold();
  await open("Boaz");
  await keyboard.type("Next of kin\n");
  await open("Naomi");
  await press("Control+v", "Enter");
  // Until a note is read, a field labelled "Loading…" takes its input. The composition below goes
  // to whatever has the focus, so that field must have it first.
  await field.and(page.locator(":focus")).waitFor();
  const devtools = await page.context().newCDPSession(page);
  const composed = { text: "路", selectionStart: 1, selectionEnd: 1 };
  await devtools.send("Input.imeSetComposition", composed);
  await devtools.send("Input.insertText", { text: "路得" });
  await open("Obed");
  await keyboard.type("Servant");
  await page.getByRole("tab", { name: "Obed", selected: true }).waitFor();
  // Closes Obed before it has been read. What was typed for it has to survive that.
  await press("Control+w");
  await page.getByRole("tab", { name: "Naomi", selected: true }).waitFor();
  // Keys that do more than add a letter: the quotation mark turns into a curly one, Control+B
  // opens bold text in which "x" is replaced by "a", and Control+Home puts the "!" in front of the
  // pasted words.
  await press(" ", '"', "Control+b", "x", "Backspace", "a", "Control+Home", "!");
  goOn();

  // All that was typed stands before the note's own "Mara.": the "!", the pasted "Start.", the
  // line break, 路得, a space, the quotation mark and the bold "a".
  await expectFile("Naomi.md", "!Start.\n路得 “**a**Mara.");
  // One line break was typed and two are expected, so a blank line separates the words from the
  // table.
  await expectFile("Boaz.md", "Next of kin\n\n| a |\n| --- |");
  await open("Obed");
  await expectFile("Obed.md", "Servant");
  await expectFile("Ruth.md", "Start.");
});

test("a tab that is dragged keeps its caret, in another pane too, and what can be undone", async () => {
  const { page, study } = await openStudy({
    notes: { "Ruth.md": "One. Two.", "Naomi.md": "", "Boaz.md": "" },
    panes: [["Ruth.md", "Boaz.md"], ["Naomi.md"]],
  });
  const { keyboard } = page;
  const expectFile = (text: string) =>
    expect.poll(() => readFile(join(study, "Ruth.md"), "utf8"), PATIENTLY).toBe(text);
  await page.locator(".cm-content", { hasText: "One." }).click();
  await keyboard.press("Control+Home");
  // Four steps from the start put the caret right behind "One.", where no click is needed to
  // continue after the drags.
  for (let i = 0; i < 4; i++) await keyboard.press("ArrowRight");
  await keyboard.type(" More.");

  const dragRuth = async (neighbor: string) => {
    // Measured before the button goes down, since tabs may move during the drag.
    const place = await page.getByRole("tab", { name: neighbor }).boundingBox();
    await page.getByRole("tab", { name: "Ruth" }).hover();
    await page.mouse.down();
    const { x, y, width, height } = place ?? { x: 0, y: 0, width: 0, height: 0 };
    // Moves in eight small steps, as a hand does, instead of one jump.
    await page.mouse.move(x + width / 2, y + height / 2, { steps: 8 });
    await page.mouse.up();
    // Waits until the dropped tab's text has the focus again. A click would do that as well, but
    // would also move the caret that is being tested.
    await page.locator(".cm-focused", { hasText: "One." }).waitFor();
  };
  await dragRuth("Boaz");
  await keyboard.type(" Still");
  await dragRuth("Naomi");
  await keyboard.type(" more.");
  // Each piece continued where the last one ended, first after a move within the pane and then
  // after one into the other pane.
  await expectFile("One. More. Still more. Two.");
  await dragRuth("Boaz");
  // One undo for each of the three pieces typed. Two of them were written before the tab changed
  // panes, so its history must have moved along with it.
  for (let i = 0; i < 3; i++) await keyboard.press("Control+z");
  await expectFile("One. Two.");
});
