/*
 * Drives the file dialog in a browser page with keys and clicks, on real folders in a temporary
 * home. `openDialog` mounts the component and passes its questions to the host's own functions, so
 * a test covers the way from a key press to the disk and back. What the dialog ends with is
 * collected in `choices`. Nothing closes the dialog after a choice, so a test can go on with it
 * and look at `choices[1]`.
 */
import { mkdir, readdir, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { mountComponent } from "../../../test/harness/component";
import { makeTemporaryFolder } from "../../../test/harness/temporary-folder";
import { setAppFolders } from "../../frame/folders";
import { fileQuestions } from "../file-dialogs/file-dialogs";
import { readFolder } from "../file-dialogs/folders";
import type { FileDialogRequest } from "../file-dialogs/records";
import type { Ask } from "./useFolder";

let home: string;

beforeEach(async () => {
  home = await makeTemporaryFolder();
  setAppFolders({ userData: home, documents: home, resources: home });
  for (const folder of ["Ruth", "Sermons/Easter", "Topics"]) {
    await mkdir(join(home, folder), { recursive: true });
  }
  // The ending of "Slides.pptx" and the leading dot of ".hidden.png" are there to be left out: the
  // first by a filter, the second by `readFolder`.
  for (const name of ["ark.png", "dove.png", "raven.png", "Slides.pptx", ".hidden.png"]) {
    await writeFile(join(home, name), "");
  }
});

/** Opens a dialog on the real folders; `choices` gets what it ends with. */
async function openDialog(
  purpose: FileDialogRequest["purpose"],
  options: Partial<FileDialogRequest> = {},
) {
  // Returned at once and filled later, which is why the tests poll it after a choice.
  const choices: (string[] | null)[] = [];
  const { page } = await mountComponent(() => import("./FileDialog"), "FileDialog", {
    props: {
      request: {
        kind: "file-dialog",
        purpose,
        title: "Choose",
        filters: [],
        proposedName: "",
        folder: await readFolder(home),
        ...options,
      },
      ask: ((name: "follow", ...args: Parameters<typeof fileQuestions.follow>) =>
        fileQuestions[name](...args)) as Ask,
      onChoose: (paths) => void choices.push(paths),
    },
  });
  return { page, choices };
}

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

/**
 * A change of folder has to wait for the host's answer. The tests wait for this before the next
 * key, which would otherwise land in the folder before.
 */
const location = (page: Page) => page.locator('[aria-label="Path"] [aria-current]');
const selected = (page: Page) => page.getByRole("option", { selected: true });

test("finds the way by keyboard alone", async () => {
  const { page, choices } = await openDialog("folder");
  // Nothing is clicked first: the list must have the focus as soon as the dialog stands.
  await page.keyboard.type("ser");
  await press(page, "Enter");
  await location(page).getByText("Sermons").waitFor();
  // No row is current in a folder just entered, so the arrow leads to the first one.
  await press(page, "ArrowDown", "Enter");
  await location(page).getByText("Easter").waitFor();
  await press(page, "Backspace");
  await location(page).getByText("Sermons").waitFor();
  // On the way up, the folder one comes from is selected.
  expect(await selected(page).allInnerTexts()).toEqual([expect.stringContaining("Easter")]);
  await press(page, "Backspace");
  await selected(page).getByText("Sermons").waitFor();

  await page.keyboard.type("/nowhere/at all");
  await press(page, "Enter");
  await page.getByRole("alert").getByText('There is no folder "/nowhere"').waitFor();
  // Leaves the path field and not the dialog. The Escape at the end, outside a field, is the one
  // that cancels with `null`.
  await press(page, "Escape");
  expect(choices).toEqual([]);
  await press(page, "Control+l");
  // The field opens with the path of the folder shown, and the inserted one has to take its place.
  await page.keyboard.insertText(join(home, "Ruth"));
  await press(page, "Enter");
  await location(page).getByText("Ruth").waitFor();
  // Nothing is selected in this empty folder, so Enter chooses the folder itself.
  await press(page, "Enter");
  await expect.poll(() => choices).toEqual([[join(home, "Ruth")]]);
  await press(page, "Escape");
  await expect.poll(() => choices[1]).toBeNull();
});

test("takes several files, of the kind that is shown", async () => {
  const pictures = { name: "Pictures", extensions: ["png"] };
  const all = { name: "All files", extensions: ["*"] };
  const { page, choices } = await openDialog("files", { filters: [pictures, all] });
  const file = (name: string) => page.getByRole("option", { name });
  const choose = page.getByRole("button", { name: /^Choose/ });
  expect(await choose.isDisabled()).toBe(true);
  // Three folders and three pictures. "Slides.pptx" doesn't fit the first filter, and the hidden
  // picture isn't read.
  expect(await page.getByRole("listbox").getByRole("option").count()).toBe(6);

  await file("raven.png").click();
  // The range from raven to ark takes in dove, which the next click takes out again. That leaves
  // two, and "Slides.pptx" makes three once the other filter shows it.
  await file("ark.png").click({ modifiers: ["Shift"] });
  await file("dove.png").click({ modifiers: ["ControlOrMeta"] });
  await page.getByRole("combobox").selectOption("All files");
  await file("Slides.pptx").click({ modifiers: ["ControlOrMeta"] });
  await choose.getByText("3 files").click();
  // In the order of the list and not of the clicks, as raven was clicked first.
  const names = ["ark.png", "raven.png", "Slides.pptx"];
  await expect.poll(() => choices).toEqual([names.map((name) => join(home, name))]);

  await file("Ruth").dblclick();
  await location(page).getByText("Ruth").waitFor();
  await page.getByText("This folder is empty").waitFor();
});

test("saves under a new name, and over a file only when told so", async () => {
  const { page, choices } = await openDialog("save", {
    filters: [{ name: "Slides", extensions: ["pptx"] }],
    proposedName: "Ruth.pptx",
  });
  const typeName = async (name: string) => {
    await page.getByRole("textbox", { name: "Name" }).fill(name);
    await press(page, "Enter");
  };
  await page.keyboard.type("Boaz"); // in place of the name without its ending
  await press(page, "Enter");
  await expect.poll(() => choices).toEqual([[join(home, "Boaz.pptx")]]);

  // A folder typed as a name is a way to go there, after which the field has the proposed name
  // again.
  await typeName("Topics"); // a folder
  await location(page).getByText("Topics").waitFor();
  expect(await page.getByRole("textbox", { name: "Name" }).inputValue()).toBe("Ruth.pptx");
  await typeName("Which?");
  await page.getByRole("alert").getByText("invalid characters").waitFor();

  // From "Topics" this leads back to the home folder. There is no "Slides" there, but with the
  // ending added it is a file that exists, so the question comes.
  await typeName("../Slides");
  const question = page.getByRole("alertdialog");
  await question.getByText('"Slides.pptx" is there already').waitFor();
  await press(page, "Escape");
  await question.waitFor({ state: "detached" });
  // Works only if the focus has gone back to the name field, from which Enter asks again.
  await press(page, "Enter");
  await question.getByRole("button", { name: "Replace" }).click();
  // The second choice: the Escape in the question hasn't added a `null`.
  await expect.poll(() => choices[1]).toEqual([join(home, "Slides.pptx")]);
});

test("leaves the keys to an input method while it composes a name", async () => {
  const { page, choices } = await openDialog("save", { proposedName: "Ruth.pptx" });
  const pressComposing = (key: string) =>
    page.evaluate((key) => {
      // Without `bubbles` the event wouldn't reach the dialog's key handler, and the test would
      // pass whatever that does.
      const press = new KeyboardEvent("keydown", { key, isComposing: true, bubbles: true });
      document.activeElement?.dispatchEvent(press);
    }, key);
  await pressComposing("Escape"); // gives up the word, not the dialog
  await press(page, "Control+l");
  await page.keyboard.type(join(home, "Sermons"));
  await pressComposing("Enter");
  expect(await page.getByRole("textbox", { name: "Path" }).inputValue()).toContain("Sermons");
  await press(page, "Enter");
  await location(page).getByText("Sermons").waitFor();
  // Neither composing key has ended the dialog, and the real Enter only went to the folder.
  expect(choices).toEqual([]);
});

test("makes a folder and goes into it", async () => {
  const { page, choices } = await openDialog("folder");
  const makeFolder = async (name: string) => {
    await page.getByRole("button", { name: "New folder" }).click();
    await page.keyboard.type(name);
    await press(page, "Enter");
  };
  await makeFolder("Ruth");
  await page.getByRole("alert").getByText("already").waitFor();
  await press(page, "Escape");
  await makeFolder("Study of Job");
  await page.getByRole("button", { name: 'Choose "Study of Job"' }).click();
  await expect.poll(() => choices).toEqual([[join(home, "Study of Job")]]);
  // Looks on the disk, as the button tells only what the dialog believes.
  expect(await readdir(home)).toContain("Study of Job");
});

test("begins with a new folder where one is wanted, wherever that shall lie", async () => {
  const { page, choices } = await openDialog("folder", { proposedName: "My study" });
  const field = page.getByRole("textbox", { name: "Name of the new folder" });
  const choose = (name: string) => page.getByRole("button", { name: `Choose "${name}"` });
  // While the new folder waits for its name, the folder around it can't be chosen by mistake.
  expect(await choose(basename(home)).isDisabled()).toBe(true);
  await page.keyboard.type("Sermons"); // in place of the proposed name
  await press(page, "Enter");
  await page.getByRole("alert").getByText("already").waitFor();
  await press(page, "Control+a", "Backspace", "Enter");
  await page.getByRole("alert").getByText("empty").waitFor();

  await page.keyboard.type("Job");
  await page.getByRole("option", { name: "Sermons" }).click();
  // A folder selected on purpose can be chosen even while the line for the new one is open.
  expect(await choose("Sermons").isEnabled()).toBe(true);
  await page.getByRole("option", { name: "Sermons" }).dblclick();
  await location(page).getByText("Sermons").waitFor();
  expect(await choose("Sermons").isDisabled()).toBe(true);
  // "Sermons" isn't empty, so a new folder is still wanted there, and the name typed before is
  // kept.
  expect(await field.inputValue()).toBe("Job");
  await page.getByRole("option", { name: "Easter" }).dblclick();
  await location(page).getByText("Easter").waitFor();
  expect([await choose("Easter").isEnabled(), await field.count()]).toEqual([true, 0]); // it is empty
  await press(page, "Backspace");
  await location(page).getByText("Sermons").waitFor();
  // Were "Easter" selected on the way up, as in other dialogs, the button would offer that
  // instead.
  expect(await choose("Sermons").isDisabled()).toBe(true);
  await press(page, "Escape"); // leaves the line alone
  await field.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "New folder" }).click();

  await page.keyboard.type("Ruth");
  await press(page, "Enter");
  await location(page).getByText("Ruth").waitFor();
  // The new folder is empty, so no further name is asked for and Enter takes it.
  await press(page, "Enter");
  await expect.poll(() => choices).toEqual([[join(home, "Sermons/Ruth")]]);
});

test("shows what another program has done meanwhile", async () => {
  const { page } = await openDialog("files");
  await writeFile(join(home, "olive.png"), "");
  // The file came after the folder was read, so its row can appear only if the focus event has the
  // folder read again.
  await page.evaluate(() => dispatchEvent(new Event("focus"))); // the person comes back
  await page.getByRole("option", { name: "olive.png" }).click();
});
