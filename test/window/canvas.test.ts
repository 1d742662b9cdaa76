/*
 * Draws in the program's window with mouse and keys, and judges the outcome mostly by the canvas
 * file on disk. Most tests begin with openCanvas, which shows a copy of the fixture's study; two
 * build a tiny study of their own. A stroke reaches the file some time after it is drawn, so the
 * tests poll readElements until the change is there. Keys go to whatever has the focus, so a test
 * makes sure of the board's focus, by waiting or by a click, before it presses a tool's letter.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import { copyFixtureStudy } from "../harness/fixture-study";
import { shareProgram } from "../harness/program";
import { openStudy, pickStudy } from "../harness/study";

const CANVAS = "Studies/Ruth/Family of David.excalidraw";

/** Shows the fixture's canvas, with the notes or the canvases beside it. */
async function openCanvas() {
  const program = await shareProgram();
  const { page } = program;
  const study = await copyFixtureStudy(program.folders.documents);
  // The tests press at fixed pixels, such as 900, 640, which fit only a window of known size.
  await page.setViewportSize({ width: 1280, height: 820 });
  await pickStudy(page, study);
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await runCommand(page, "Show canvases");
  await page.getByRole("button", { name: "Family of David", exact: true }).click();
  await boards(page).first().waitFor();
  await expect.poll(() => hasFocus(page)).toBe(true); // with the tools
  // Reads the file anew at each call, so it tells what has been saved and not what the board
  // shows.
  const readElements = async (): Promise<Element[]> =>
    JSON.parse(await readFile(join(study, CANVAS), "utf8")).elements;
  return { ...program, study, readElements };
}

/**
 * The fields of a saved element that matter here. Within this module the name hides the browser's
 * own Element type.
 */
interface Element {
  id: string;
  type: string;
  x: number;
  y: number;
  customData?: { kind: string; notePath?: string };
}

/**
 * Matches one layer for each open board, so its count is the number of boards, and nth follows
 * their order in the page.
 */
const boards = (page: Page) => page.locator(".excalidraw canvas.interactive");

/**
 * True only if the board's outer element itself has the focus. While a text is being written, the
 * focus lies in the text field within, and this gives false.
 */
const hasFocus = (page: Page) =>
  page.evaluate(() => document.activeElement?.matches(".excalidraw") ?? false);

/** Begins a text on the board that has the focus, and goes on writing it. */
async function writeText(page: Page, x: number, y: number, text: string): Promise<void> {
  await page.keyboard.press("t");
  await page.mouse.click(x, y);
  await page.locator(".excalidraw-wysiwyg:focus").waitFor(); // or the letters would choose tools
  await page.keyboard.type(text);
}

async function runCommand(page: Page, name: string): Promise<void> {
  await page.keyboard.press("Control+p");
  // Without this wait the first letters could still go to the board and choose tools there.
  await page.getByRole("dialog").waitFor();
  await page.keyboard.type(name);
  await page.keyboard.press("Enter");
}

async function drag(page: Page, from: [number, number], to: [number, number]): Promise<void> {
  await page.mouse.move(...from);
  await page.mouse.down();
  // Goes there in eight moves, so the window sees a pointer on its way and not a single jump.
  await page.mouse.move(...to, { steps: 8 });
  await page.mouse.up();
}

test("a note dragged onto a zoomed board lies where it was dropped, and its card leads there and back", async () => {
  const { page, study, readElements } = await openCanvas();
  // The wheel acts on what lies under the pointer, so the pointer goes to the board first. With
  // Control the wheel zooms and without it scrolls, so the drop has to be converted for both.
  await page.mouse.move(900, 650);
  await page.keyboard.down("Control");
  await page.mouse.wheel(0, 200);
  await page.keyboard.up("Control");
  await page.mouse.wheel(0, 150);
  await runCommand(page, "Show notes");
  const row = page.locator("[data-path$='Next of kin.md']").first();
  const box = await row.boundingBox();
  // Takes the row a little inside its corner: one at 40, 200 is held at 45, 215.
  await drag(
    page,
    [box?.x ?? 0, (box?.y ?? 0) + 10].map((n) => n + 5) as [number, number],
    [900, 640],
  );

  const notePath = join(study, "Studies/Ruth/Next of kin.md");
  const isCard = ({ customData }: Element) => customData?.notePath === notePath;
  await expect.poll(async () => (await readElements()).some(isCard)).toBe(true);
  await page.mouse.click(900, 615); // in the upper half of the card, above its label
  const link = page.getByRole("link").filter({ hasText: "quillmarsh-note" });
  await link.click();
  // Typed without waiting for the note, so that letters which come early have to end up in it as
  // well.
  await page.keyboard.type("Boaz. "); // at once
  await page.getByRole("tab", { name: "Next of kin", selected: true }).waitFor();
  await page.locator(".cm-focused", { hasText: "Boaz. " }).waitFor();
  await runCommand(page, "Toggle right sidebar");
  await page.getByRole("button", { name: "Family of David.excalidraw" }).last().waitFor();

  await page.keyboard.press("Control+[");
  await boards(page).waitFor();
  await expect.poll(() => hasFocus(page)).toBe(true);
  await page.mouse.click(850, 615); // the board shows the same part as before
  await link.waitFor();
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Delete");
  await expect.poll(readElements).toEqual([]);
  // The card must come back with its customData, since isCard knows it by the note's path.
  await page.keyboard.press("Control+z");
  await expect.poll(async () => (await readElements()).some(isCard)).toBe(true);
});

test("two panes and another program draw on one canvas, and a closing window in mid-stroke", async () => {
  const { page, study, readElements, closeWindow } = await openCanvas();
  // Gives a function and not a number, because expect.poll has to call it again and again. A
  // single reading therefore needs a second pair of brackets.
  const count = (type: string) => async () =>
    (await readElements()).filter((element) => element.type === type).length;
  await runCommand(page, "Toggle left sidebar");
  await page
    .getByRole("button", { name: "Family of David", exact: true })
    .waitFor({ state: "hidden" });
  await page.getByRole("tab").click({ button: "right" });
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Split pane" }).click();
  await runCommand(page, "Show canvases");
  await page.getByRole("button", { name: "Family of David", exact: true }).click();
  await expect.poll(() => boards(page).count()).toBe(2);
  // Done before the boards are measured, as the sidebar's width shifts them.
  await runCommand(page, "Toggle left sidebar");

  const writing = await boards(page).nth(1).boundingBox();
  const [textX, textY] = [(writing?.x ?? 0) + 60, (writing?.y ?? 0) + 450];
  await page.mouse.click(textX, textY);
  await writeText(page, textX, textY, "Obed"); // the next press ends it, and takes the keys to its board

  for (const [i, key] of ["r", "d"].entries()) {
    const box = await boards(page).nth(i).boundingBox();
    const [x, y] = [(box?.x ?? 0) + 60, (box?.y ?? 0) + 500];
    // Gives this board the keys, so that the next letter chooses a tool here and not in the other
    // pane.
    await page.mouse.click(x, y);
    await page.keyboard.press(key);
    await drag(page, [x, y], [x + 60, y + 60]);
  }
  await expect.poll(count("diamond")).toBe(1);
  // One of the three was drawn just now, the other two come with the fixture.
  await expect.poll(count("rectangle")).toBe(3); // a save may be on its way into the file

  const path = join(study, CANVAS);
  // Tries again if the file is caught half written, when parsing throws.
  const canvas = await vi.waitFor(async () => JSON.parse(await readFile(path, "utf8")));
  const [first] = canvas.elements;
  // A copy of an existing element brings along the fields that a valid one needs.
  canvas.elements.push({ ...first, id: "theirs", index: "zz", text: "Boaz", originalText: "Boaz" });
  await writeFile(path, JSON.stringify(canvas, null, 2));

  // Draws on a board that was open before the file changed. Had it saved only its own elements,
  // "theirs" would be gone from the file, so finding it beside the new ellipse shows that both
  // were merged.
  const box = await boards(page).first().boundingBox();
  const [x, y] = [(box?.x ?? 0) + 200, (box?.y ?? 0) + 520];
  await page.mouse.click(x, y);
  await page.keyboard.press("o");
  await drag(page, [x, y], [x + 40, y + 30]);
  await expect.poll(count("ellipse")).toBe(1);
  await expect.poll(async () => (await readElements()).map(({ id }) => id)).toContain("theirs");

  await page.mouse.click(x + 100, y);
  await page.keyboard.press("p");
  await page.mouse.move(x + 100, y);
  await page.mouse.down();
  await page.mouse.move(x + 150, y + 20, { steps: 5 });
  // The button is still down, so the stroke has no end yet when the window closes. The count is
  // then read once, without polling: the stroke must be in the file by the time closeWindow is
  // done.
  await closeWindow();
  expect(await count("freedraw")()).toBe(1);
});

test("a press in a note takes the keys there, also after words were dragged on a canvas", async () => {
  const { page } = await openStudy({
    notes: { "Map.excalidraw": '{"type":"excalidraw","elements":[]}', "Ruth.md": "Kin" },
    panes: [["Map.excalidraw"], ["Ruth.md"]],
  });
  await expect.poll(() => hasFocus(page)).toBe(true);
  await writeText(page, 200, 400, "Obed, the father of Jesse");
  // Selects the words within the text field, so that the drag which follows takes hold of them.
  await page.keyboard.press("Control+a");
  await drag(page, [230, 410], [260, 480]);
  const text = page.getByRole("textbox", { name: "Note text" });
  await text.click();
  await page.keyboard.type("s");
  // The click may set the caret before or after the word, so both results are right. What counts
  // is that the letter went into the note.
  await expect.poll(() => text.innerText()).toMatch(/^(Kins|sKin)$/);
});

test("a canvas that a key closes in the middle of a text keeps it, and ends without an error", async () => {
  const { page, study } = await openStudy({
    notes: { "Map.excalidraw": '{"type":"excalidraw","elements":[]}' },
    panes: [["Map.excalidraw"]],
  });
  const errors: Error[] = [];
  // Collects errors from before the closing on. They are compared only after the file holds the
  // text, so that one thrown during the late save counts too.
  page.on("pageerror", (error) => errors.push(error));
  await expect.poll(() => hasFocus(page)).toBe(true);
  await writeText(page, 200, 400, "Obed");
  // The text field is still open at this point, so its words aren't yet a finished element of the
  // drawing.
  await page.keyboard.press("Control+w");
  await boards(page).waitFor({ state: "detached" });
  await expect.poll(() => readFile(join(study, "Map.excalidraw"), "utf8")).toContain("Obed");
  expect(errors).toEqual([]);
});

test("a pasted photo is kept as large as it is shown, and can be undone", async () => {
  const { page, study, readElements } = await openCanvas();
  const before = await readElements();
  await page.evaluate(async () => {
    // The context is asked for although nothing is drawn, as Chromium refuses to convert a canvas
    // that has none.
    const photo = await new OffscreenCanvas(3000, 2000)
      .getContext("2d")
      ?.canvas.convertToBlob({ type: "image/jpeg" });
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([photo as Blob], "image.jpg", { type: "image/jpeg" }));
    // Like a key's event, which doesn't begin on the board.
    document.body.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  });
  await expect.poll(async () => (await readElements()).length).toBe(before.length + 1);
  const { files } = JSON.parse(await readFile(join(study, CANVAS), "utf8"));
  // Measures the stored picture itself, because the element's size would say nothing about how
  // many pixels are kept. The photo comes in 3000 wide and must lie in the file at 1440.
  const width = await page.evaluate(async ([file]) => {
    const image = new Image();
    image.src = file?.dataURL ?? "";
    await image.decode();
    return image.width;
  }, Object.values<{ dataURL: string }>(files));
  expect(width).toBe(1440);
  await page.keyboard.press("Control+z");
  await expect.poll(async () => (await readElements()).length).toBe(before.length);
});

test("what is copied can be pasted before the pointer has been on the drawing", async () => {
  const { page, readElements } = await openCanvas();
  const before = await readElements();
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+c");
  await page.waitForTimeout(500); // the browser fills its clipboard a moment later
  await page.keyboard.press("Control+v");
  // Each element is there twice now: five would have become ten.
  await expect.poll(async () => (await readElements()).length).toBe(2 * before.length);
});

test("pictures that are pasted at once lie beside each other", async () => {
  const { page, readElements } = await openCanvas();
  const count = (await readElements()).length;
  await page.evaluate(async () => {
    const clipboardData = new DataTransfer();
    // Both files travel in one paste event, as when several are copied together.
    for (const name of ["a.png", "b.png"]) {
      const picture = await new OffscreenCanvas(30, 20).getContext("2d")?.canvas.convertToBlob();
      clipboardData.items.add(new File([picture as Blob], name, { type: "image/png" }));
    }
    document.body.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
  });
  await expect.poll(async () => (await readElements()).length).toBe(count + 2);
  // New elements stand at the end of the list, so cutting off the old count leaves the two
  // pictures. Their distance is taken without its sign, since either may lie further left.
  const [first, second] = (await readElements()).slice(count);
  // 24, but for what the board has still moved between them
  expect(Math.abs((second?.x ?? 0) - (first?.x ?? 0))).toBeGreaterThanOrEqual(12);
});

test("a canvas that can't be drawn says so, stays as it is, and lets the study open again", async () => {
  const { page, study } = await openCanvas();
  const path = join(study, "Damaged.excalidraw");
  // This is valid JSON, and as a diamond the same element can be shown. As an arrow it has no
  // points to draw a line through.
  const damaged = '{"elements":[{"id":"a","type":"arrow","x":0,"y":0,"width":9,"height":9}]}';
  await writeFile(path, damaged);
  await page.getByRole("button", { name: "Damaged", exact: true }).click();
  await page.getByText("Something in this file can’t be drawn").waitFor();
  // The damaged canvas is still the open tab, so opening the study again meets it at once and must
  // not fail as a whole.
  await page.reload();
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await page.getByTitle(study).click();
  await page.getByText("Something in this file can’t be drawn").waitFor();
  await page.getByRole("tab", { name: "Family of David" }).click();
  await boards(page).waitFor();
  // By now the file has been shown twice, and neither time may have written an empty or altered
  // drawing over it.
  expect(await readFile(path, "utf8")).toBe(damaged);
  await page.getByRole("tab", { name: "Damaged" }).click();
  await page.getByText("Something in this file can’t be drawn").waitFor();
  // Nobody presses anything after this: the board has to appear because the file changed.
  await writeFile(path, damaged.replace("arrow", "diamond")); // as another program mends it
  await boards(page).waitFor();
});

test("one click gives a canvas the window and the keys, another gives the window back", async () => {
  const { page, study, readElements } = await openCanvas();
  const before = await readElements();
  await page.mouse.click(700, 690, { button: "right" });
  await page.getByText("Canvas & Shape properties").click(); // the menu's last item, above the dock
  await page.getByRole("button", { name: "Canvases" }).click(); // hides their list
  await page.getByRole("button", { name: "Canvases" }).click();
  await page.getByRole("button", { name: "Exit focus mode" }).waitFor();
  await expect.poll(() => hasFocus(page)).toBe(true);
  await page.keyboard.press("r");
  await drag(page, [200, 100], [260, 160]);
  await page.getByRole("button", { name: "Exit focus mode" }).click();
  await page.getByRole("button", { name: "Canvases" }).waitFor();
  await expect.poll(async () => (await readElements()).length).toBe(before.length + 1);

  // Without an open canvas it makes one, and takes it again as long as nobody has drawn on it.
  const pressDock = async (expected: string[]) => {
    // Turns to the notes first, so that the press on Canvases doesn't meet its own list already
    // open.
    await page.getByRole("button", { name: "Notes", exact: true }).click();
    await page.getByRole("button", { name: "Canvases" }).click();
    await expect.poll(() => hasFocus(page)).toBe(true);
    const files = await readdir(study);
    // Sorted because a folder's listing has no promised order.
    expect(files.filter((file) => file.startsWith("Untitled")).sort()).toEqual(expected);
  };
  const exit = () => page.getByRole("button", { name: "Exit focus mode" }).click();
  await pressDock(["Untitled.excalidraw"]);
  await exit();
  await pressDock(["Untitled.excalidraw"]);
  // A single rectangle makes the untitled canvas count as used, so the next press has to make
  // another.
  await page.keyboard.press("r");
  await drag(page, [200, 100], [260, 160]);
  await exit();
  // The new file stands first, as a space sorts before a dot.
  await pressDock(["Untitled 1.excalidraw", "Untitled.excalidraw"]);
});
