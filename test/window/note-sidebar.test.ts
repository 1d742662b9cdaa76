/*
 * Opens small studies with the right sidebar beside one tab and checks that its parts (properties,
 * outline, links, and the Bible columns) act on the right note and place. Nearly every test acts
 * through the page and then polls the file on disk or the title, since writes and changes of tab
 * arrive later than the key that caused them. Typing goes to whatever has the focus, so the order
 * of clicks and keys is part of what is tested. The cases with half-typed values matter most: they
 * must reach the file without a finishing key.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { showTheme } from "../harness/pictures";
import { openStudy } from "../harness/study";

/** The machine may be busy. */
const PATIENTLY = { timeout: 20_000 };

/** The program with a study of these notes, the right sidebar open beside one tab. */
async function openNotes(notes: Record<string, string>, tab = "Ruth.md") {
  const { page, study, opened, closeWindow } = await openStudy({ notes, panes: [[tab]] });
  const sidebar = page.getByRole("complementary", { name: "Right sidebar" });
  return {
    page,
    opened,
    closeWindow,
    keys: page.keyboard,
    sidebar,
    section: (name: string) => sidebar.getByRole("region", { name }),
    field: (name: string) => sidebar.getByLabel(name, { exact: true }),
    editor: page.getByRole("textbox", { name: "Note text" }),
    title: page.getByRole("textbox", { name: "Note title" }),
    // A failed read becomes its error text, so the poll goes on until the file is there, and a
    // timeout shows why it wasn't.
    expectFile: (text: string, name = "Ruth.md") =>
      expect.poll(() => readFile(join(study, name), "utf8").catch(String), PATIENTLY).toBe(text),
  };
}

test("the form and the editor write one note together", async () => {
  const { keys, field, editor, expectFile } = await openNotes({
    "Ruth.md": "---\nplace: Moab\n---\n\nOne",
  });
  await editor.getByText("One").click();
  await keys.press("Control+End");
  await keys.type(" two");
  // The form writes right after the editor was typed in, and the editor is typed in again right
  // after the form. If either worked from an old copy of the note, the other's words would be
  // missing at the end.
  await field("place").fill("Bethlehem");
  await editor.getByText("One two").click();
  await keys.press("Control+End");
  await keys.type(" three");
  await field("place").press("End");
  await keys.type(" in Judah");
  await expectFile("---\nplace: Bethlehem in Judah\n---\n\nOne two three");
});

test("below properties that go on lies a shade, and no light, in both themes", async () => {
  // Twelve properties are meant to be more than the section can show at once, so that its list
  // goes on below the edge.
  const names = Array.from({ length: 12 }, (_, i) => `place-${i}: Moab`);
  const { page, section, field } = await openNotes({
    "Ruth.md": `---\n${names.join("\n")}\n---\n`,
  });
  await field("place-0").waitFor();
  for (const theme of ["dark", "light"]) {
    await showTheme(page, theme);
    // The picture is compared and not the style, so the check holds however the shade is drawn.
    const picture = await section("Properties").locator("> :last-child").screenshot();
    const [ground, edge] = await page.evaluate(
      async (bytes) => {
        const image = await createImageBitmap(new Blob([Uint8Array.from(bytes)]));
        const drawing = new OffscreenCanvas(image.width, image.height).getContext("2d");
        drawing?.drawImage(image, 0, 0);
        // Beside the fields.
        return [image.height / 2, image.height - 2].map(
          (y) => drawing?.getImageData(5, Math.floor(y), 1, 1).data[0] ?? Number.NaN,
        );
      },
      [...picture],
    );
    // The first sample comes from the middle row, the second from two pixels above the bottom; in
    // a picture 200 high these are rows 100 and 198. Red alone is compared, and lower is darker in
    // both themes.
    expect(edge, theme).toBeLessThan(ground as number);
  }
});

test("a field goes on with what is half typed, also when it becomes another", async () => {
  const { keys, sidebar, field, expectFile } = await openNotes({
    "Ruth.md": "---\nchapters: 4\nseen: x\ntags: harvest\n---\nText",
  });
  const expectProperties = (lines: string) => expectFile(`---\n${lines}\n---\nText`);
  await field("chapters").press("Control+a");
  // On the way to -1.05 the field holds "-", "-1." and "-1.0", which are no finished numbers or
  // would lose their zero. None of them may be rewritten under the typist.
  await keys.type("-1.05");
  await expectProperties("chapters: -1.05\nseen: x\ntags: harvest");
  await keys.press("Control+a");
  await keys.type("-");
  await keys.press("Backspace");
  // The value stops being a number here, and the typing has to go on without another click.
  await keys.type("four");
  await expectProperties("chapters: four\nseen: x\ntags: harvest");

  await field("seen").press("Control+a");
  await keys.type("2024-05-01");
  // With the date complete, the text field turns into a date field. It isn't clicked again, so the
  // "06" that follows shows that the focus came along: it changes the month from 05 to 06.
  await expect.poll(() => field("seen").getAttribute("type"), PATIENTLY).toBe("date");
  await keys.type("06");
  await expectProperties("chapters: four\nseen: 2024-06-01\ntags: harvest");

  await field("tags").click();
  // The comma finishes "barley", while "wheat" is left open and has to be taken when the focus
  // moves to the name.
  await keys.type("barley,wheat");
  const name = sidebar.getByLabel("Property name");
  await name.first().press("End");
  await keys.type(" x");
  // Escape takes back the " x", so that the second try begins from "chapters". With " read" and
  // Enter it becomes "chapters-read", the space turned into a hyphen.
  await keys.press("Escape");
  await name.first().press("End");
  await keys.type(" read");
  await keys.press("Enter");
  await expectProperties(
    "chapters-read: four\nseen: 2024-06-01\ntags:\n  - harvest\n  - barley\n  - wheat",
  );
});

test("a new property gets its name, and then its value", async () => {
  const { page, keys, field, expectFile } = await openNotes({ "Ruth.md": "Text" });
  // Enter, Tab and a click each lead from the name to the value. The click looks for "property",
  // the label that the value has until the new name is taken over.
  for (const [name, goOn, value] of [
    ["place", () => keys.press("Enter"), "Moab"],
    ["people", () => keys.press("Tab"), "Ruth and Boaz"],
    ["tags", () => keys.press("Enter"), "harvest,"], // is edited in another field
    ["aliases", () => field("property").click(), "Ruth the Moabite,"],
  ] as const) {
    await page.getByRole("button", { name: "+ Add property" }).click();
    await keys.type(name);
    await goOn();
    await keys.type(value);
  }
  // The commas end the entries in the two list fields and don't appear in the file. The note had
  // no properties, so the block is put before its text with an empty line between.
  await expectFile(
    "---\nplace: Moab\npeople: Ruth and Boaz\ntags:\n  - harvest\naliases:\n  - Ruth the Moabite\n---\n\nText",
  );
});

test("a tag half typed stays with its note when a key leads away from it", async () => {
  const note = "---\ntags: []\n---\nText";
  const { page, keys, section, field, title, expectFile } = await openNotes({
    "Ruth.md": `${note} [[Boaz]]`,
    "Boaz.md": note,
  });
  await section("Outgoing links").getByRole("button", { name: "Boaz" }).click();
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Boaz");
  await field("tags").click();
  await keys.type("kin");
  // Closes the tab of Boaz with "kin" still unfinished. The tag must go to the note that was left
  // and not to Ruth, which comes to the front.
  await keys.press("Control+w");
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Ruth");
  await expectFile("---\ntags:\n  - kin\n---\nText", "Boaz.md");

  await page.locator(".cm-wikilink").click(); // in the same tab
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Boaz");
  await field("tags").click();
  await keys.type("redeemer");
  // Goes back within the same tab, so this time the sidebar changes its note without a tab being
  // closed.
  await keys.press("Control+[");
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Ruth");
  await expectFile("---\ntags:\n  - kin\n  - redeemer\n---\nText", "Boaz.md");
  // Ruth has an empty tag list of its own, where a misplaced tag would show.
  await expectFile(`${note} [[Boaz]]`);
});

test("a tag half typed stays with its note when the window closes", async () => {
  const { keys, field, expectFile, closeWindow } = await openNotes({
    "Ruth.md": "---\ntags: []\n---\n",
  });
  await field("tags").click();
  await keys.type("kin");
  // The program must end normally and still have written the tag that no key had finished.
  expect(await closeWindow()).toBe(0);
  await expectFile("---\ntags:\n  - kin\n---\n");
});

test("verses and attachments are links that lead somewhere", async () => {
  const { page, opened, section } = await openNotes({
    "Ruth.md": "[[Jude 3]] ![[field.png]] ![[gone.png]] [[Boaz]]",
    "field.png": "",
  });
  const links = section("Outgoing links");
  await links.getByRole("button", { name: "field.png" }).click();
  await expect.poll(opened, PATIENTLY).toHaveLength(1);
  await links.getByText("gone.png").waitFor();
  const makers = links.getByRole("button", { name: "Create" });
  // The missing picture is listed but can't be created; that is offered for the missing note
  // alone.
  expect(await makers.evaluateAll((all) => all.map((it) => it.ariaLabel))).toEqual(["Create Boaz"]);
  // Jude has a single chapter, so the 3 of "Jude 3" is read as a verse and shown as 1:3.
  await links.getByRole("button", { name: "Jude 1:3" }).click();
  await page.getByRole("tab", { name: "Jude 1:3", selected: true }).waitFor();
});

test("the outline and the links lead through the notes", async () => {
  // The long filler keeps the second heading off the screen at first, so a click in the outline
  // has to scroll to it.
  const filler = "\nwords".repeat(200);
  const { page, keys, section, editor, title, expectFile } = await openNotes({
    "Ruth.md": `# One${filler}\n## Two\n${filler}\n[[Boaz|him]] [[Naomi|her]]`,
    "Boaz.md": "[[Ruth]] and [[Ruth]]",
  });
  await editor.waitFor(); // the outline may be there before it
  await section("Outline").getByRole("button", { name: "Two" }).click();
  await editor.getByText("Two").waitFor();
  // The "!" lands behind the heading only if the click in the outline moved the cursor there as
  // well as the view.
  await keys.press("End");
  await keys.type("!");
  await expectFile(`# One${filler}\n## Two!\n${filler}\n[[Boaz|him]] [[Naomi|her]]`);

  await section("Backlinks").getByRole("button", { name: "Boaz 2" }).click();
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Boaz");
  await section("Outgoing links").getByRole("button", { name: "Ruth 2" }).click();
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Ruth");

  // Naomi has no note yet and is listed under the words of its link, "her". Creating it has to use
  // the target and not those words.
  const missing = section("Outgoing links").getByText("her", { exact: true });
  await missing.hover();
  await section("Outgoing links").getByRole("button", { name: "Create" }).click();
  await expect.poll(() => title.inputValue(), PATIENTLY).toBe("Naomi");
  await section("Backlinks").getByRole("button", { name: "Ruth" }).waitFor();
  await page.getByRole("tab", { name: "Ruth" }).waitFor();
});

test("the outline leads to the headings of a page that is read", async () => {
  const filler = "\n\nwords".repeat(100);
  // Repeated twenty times, these page marks lie between the two headings, where the way to the
  // second could go wrong if they were counted differently in the source and on the page.
  const marker = "\n\n> [[Ruth#page-1]] (p. 1)\n\n";
  const { page, section, editor } = await openNotes({
    "Ruth.md": `---\ntype: chapter\n# by: me\n---\n# One${marker.repeat(20)}${filler}\n## Two${filler}`,
  });
  await editor.click();
  await page.keyboard.press("Control+e");
  const article = page.getByRole("article");
  const topOf = async (heading: string) =>
    (await article.getByRole("heading", { name: heading }).boundingBox())?.y ?? 0;
  // The place of the first heading before any scrolling is what the later positions are measured
  // against.
  const top = await topOf("One");

  await section("Outline").getByRole("button", { name: "Two" }).click();
  await expect.poll(() => topOf("Two"), PATIENTLY).toBeLessThan(top + 10);
  expect(await topOf("Two")).toBeGreaterThan(0);
  await page.keyboard.press("PageUp"); // the keys go on there
  await expect.poll(() => topOf("Two"), PATIENTLY).toBeGreaterThan(top + 200);
  // This line is a comment in the front matter that the outline lists as a heading. It has no
  // counterpart in the article, so the click leads to the top, with "One" exactly where it began.
  await section("Outline").getByRole("button", { name: "by: me" }).click();
  await expect.poll(() => topOf("One"), PATIENTLY).toBe(top);
});

test("a closed sidebar takes no part until it opens again", async () => {
  const { page, keys, section, editor, expectFile } = await openNotes({ "Ruth.md": "# One" });
  // Found by attribute, because a search by role passes over hidden elements and the sidebar is
  // closed when this is read.
  const shown = () => page.locator("[data-side=right] section", { hasText: "Outline" }).innerText();
  await section("Outline").getByText("One").waitFor();
  await page.getByRole("button", { name: "Hide right sidebar" }).click();
  await editor.getByText("One").click();
  await keys.press("End");
  await keys.type(" and two");
  await expectFile("# One and two");
  // The file already holds the new words, so an outline that still took part would have had them
  // to show.
  expect(await shown()).not.toContain("two");
  await page.getByRole("button", { name: "Show right sidebar" }).click();
  await section("Outline").getByText("One and two").waitFor();
});

test("on a Bible tab the column leads to every chapter", async () => {
  const { section, page } = await openNotes({ "Ruth.md": "" }, "bible://John/3/16");
  const current = (name: string) => section(name).locator("[aria-current]");
  await section("Chapter").getByText("3 / 21").waitFor();
  // The name must match exactly, or 14 would fit as well.
  await section("Chapter").getByRole("button", { name: "4", exact: true }).click();
  await expect.poll(() => current("Chapter").innerText(), PATIENTLY).toBe("4");

  const filter = page.getByRole("searchbox", { name: "Filter books" });
  // The message has to repeat the filter as typed, with its leading space.
  await filter.fill(" xx");
  await section("Book").getByText("No books match “ xx”.").waitFor();
  await filter.fill("1 co");
  await section("Book").getByText("1 / 66").waitFor();
  await section("Book").getByRole("button", { name: "1 Corinthians" }).click();
  // Choosing a book begins at its first chapter, not at the 4 that was open in John.
  await section("Chapter").getByText("1 / 16").waitFor();
  await filter.fill("");
  await expect.poll(() => current("Book").isVisible()).toBe(true);
});
