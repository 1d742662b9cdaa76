/*
 * Drives the dialogs that choose a folder, pictures or a place to save, by mouse and by keyboard,
 * in a real page. Before a test, the hook stores the page and the documents folder of a program in
 * two module variables and lays out a small tree of files. A test starts a request without
 * awaiting it, answers the dialog, and only then awaits the promise, which stays pending until the
 * dialog is done. Results are compared with absolute paths, with null after a cancel, or with what
 * is on disk.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { sharedBrowser } from "../harness/browser";
import { chooseInDialog, findDialog } from "../harness/dialogs";
import { endAfterwards } from "../harness/endings";
import { runProgram, shareProgram } from "../harness/program";

let page: Page;
let documents: string;

beforeEach(async () => {
  const program = await shareProgram();
  ({ page } = program);
  ({ documents } = program.folders);
  await mkdir(join(documents, "Writings/Ruth"), { recursive: true });
  // Empty files will do, because the test that picks them compares paths alone.
  for (const name of ["ark.png", "dove.png"]) await writeFile(join(documents, name), "");
});

/**
 * The helpers hand back the pending promise of the page's call. Awaiting it before the dialog is
 * answered would block the test.
 */
const pickFolder = () => page.evaluate(() => window.api.study.pickFolder());
const pickPictures = () => page.evaluate(() => window.api.study.pickAttachmentFiles("image"));
/**
 * The bytes spell "new", so that a read of the file tells them from the "old" that a test puts
 * there first.
 */
const saveSlides = () =>
  page.evaluate(() =>
    window.api.study.saveBytesDialog({
      bytes: new TextEncoder().encode("new"),
      defaultFileName: "Ruth.pptx",
      title: "Export slides",
      filters: [{ name: "PowerPoint Presentation", extensions: ["pptx"] }],
    }),
  );

test("makes a folder for a study and chooses it, by mouse", async () => {
  const chosen = pickFolder();
  const dialog = await findDialog(page);
  await dialog.getByText("Choose a folder for your study").waitFor();
  const places = dialog.getByRole("navigation", { name: "Places" });
  await places.getByRole("button", { name: "Documents" }).click();
  await dialog.getByRole("button", { name: "New folder" }).click();
  await dialog.getByRole("textbox").fill("Job");
  await dialog.getByRole("button", { name: "Make" }).click();
  // The button carries the name of the folder it would choose, so finding it also shows that the
  // new folder is the current choice.
  await dialog.getByRole("button", { name: 'Choose "Job"' }).click();
  expect(await chosen).toBe(join(documents, "Job"));
});

test("a new study has a folder of its own, which takes two presses of Enter", async () => {
  await page.getByRole("button", { name: "Begin a new study" }).click();
  const dialog = await findDialog(page);
  await page.keyboard.press("Enter");
  // The wait parts the two presses: the second Enter may only come once "My study" is on offer.
  await dialog.getByRole("button", { name: 'Choose "My study"' }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByRole("toolbar", { name: "Workspace dock" }).waitFor();
  const [study] = await page.evaluate(() => window.api.recents.read());
  expect(study?.path).toBe(join(documents, "My study"));
});

test("begins where the person was last, and can be answered by keyboard", async () => {
  const ruth = join(documents, "Writings/Ruth");
  // This first round only gives the program a last place to remember.
  const last = pickFolder();
  await chooseInDialog(page, ruth);
  await last;
  const chosen = pickFolder();
  await findDialog(page);
  // Nobody leads this dialog anywhere, so it has to begin where Ruth is listed for "ru" and Enter
  // to open it.
  await page.keyboard.type("ru");
  await page.keyboard.press("Enter");
  await (await findDialog(page)).getByRole("listbox", { name: "Ruth" }).waitFor(); // it has opened
  await page.keyboard.press("Enter");
  expect(await chosen).toBe(ruth);
});

test("the page neither hears nor moves, and has its focus back afterwards", async () => {
  await page.evaluate(() => {
    const field = document.body.appendChild(document.createElement("textarea"));
    field.focus();
    // Capturing listeners on the window run ahead of those on elements, so a key that reached the
    // page in any way would leave its mark in data-heard.
    for (const type of ["keydown", "input"]) {
      addEventListener(type, () => (field.dataset.heard = type), true);
    }
  });
  const chosen = pickFolder();
  const dialog = await findDialog(page);
  // A second request is refused while the first stays open. The first promise is still pending and
  // gets its null from Escape below.
  await expect(pickFolder()).rejects.toThrow("answer the dialog that is open");
  await page.mouse.click(3, 3); // on the page
  await page.keyboard.press("ArrowDown");
  // The click outside must not have taken the keyboard away: the arrow key still selects an option
  // in the dialog.
  await dialog.getByRole("option", { selected: true }).waitFor();
  expect(await page.evaluate(() => window.length)).toBe(0); // no frame that it could reach into
  await page.keyboard.press("Escape");
  expect(await chosen).toBeNull();

  const field = page.locator("textarea");
  // This has to be read before the typing below, which the listeners do hear.
  expect(await field.getAttribute("data-heard")).toBeNull();
  // There is no click on the field first, so the words arrive only if the focus has come back to
  // it.
  await page.keyboard.type("Go on");
  expect(await field.inputValue()).toBe("Go on");
});

test("saves over a file only when told so", async () => {
  const file = join(documents, "Ruth.pptx");
  await writeFile(file, "old");
  const kept = saveSlides();
  await chooseInDialog(page, file);
  await (await findDialog(page)).getByRole("button", { name: "Keep it" }).click();
  // "Keep it" answers the question but not the request, so Escape is needed to end that with null.
  await page.keyboard.press("Escape");
  expect(await kept).toBeNull();
  expect(await readFile(file, "utf8")).toBe("old");

  const replaced = saveSlides();
  await chooseInDialog(page, file);
  await (await findDialog(page)).getByRole("button", { name: "Replace" }).click();
  expect(await replaced).toBe(file);
  expect(await readFile(file, "utf8")).toBe("new");
});

test("hands over several files", async () => {
  const paths = ["ark.png", "dove.png"].map((name) => join(documents, name));
  const picked = pickPictures();
  // The cast tells the compiler that there are two paths, which the string[] from map doesn't say.
  await chooseInDialog(page, ...(paths as [string, string]));
  expect((await picked).map(({ absolutePath }) => absolutePath)).toEqual(paths);
});

test("a reload cancels, and the next dialog opens", async () => {
  void pickFolder().catch(() => {}); // it ends with the page
  await findDialog(page);
  await page.reload();
  // A request is refused while another dialog is open, so this one also shows that the reload has
  // ended the old one.
  const chosen = pickFolder();
  const ruth = join(documents, "Writings/Ruth");
  await chooseInDialog(page, ruth);
  expect(await chosen).toBe(ruth);
});

test("shows the same dialog in any other browser", async () => {
  const { output, folders } = await runProgram({ args: ["--no-window"] });
  await expect.poll(output, { timeout: 20_000 }).toContain("is ready");
  const [address = ""] = /http:\S+/.exec(output()) ?? [];
  const tabs = await Promise.all(
    [1, 2].map(async () => {
      const tab = await (await sharedBrowser()).newPage();
      endAfterwards(() => tab.close());
      await tab.goto(address);
      return tab;
    }),
  );
  // The tabs take turns, as only one can be in front. Both talk to the same program, and each must
  // get its own answer.
  for (const tab of tabs) {
    await tab.bringToFront(); // a browser gives hidden tabs next to no time
    const chosen = tab.evaluate(() => window.api.study.pickFolder());
    await chooseInDialog(tab, folders.home);
    expect(await chosen).toBe(folders.home);
  }
});
