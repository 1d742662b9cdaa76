/*
 * Changes every setting that the dialog lists in `TABS` and proves that it has an effect and is
 * kept. For each row the test takes a value from `SIGHTS` or `DEEDS`, changes the control, and
 * expects another value afterwards. A sight is polled while the dialog is still open; a deed needs
 * the page to itself, so it is done before the dialog opens and again after it has closed. A
 * setting with neither must stand in one of the three lists of names. At the end all controls are
 * read, the program is started again on the same folders, and they are read once more.
 */
import { mkdir, readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { SettingControl, SettingRow } from "../../renderer/settings/rows";
import { type SettingsTab, TABS } from "../../renderer/settings/tabs";
import { startProgram } from "../harness/program";
import { makeStudy, pickStudy } from "../harness/study";

/**
 * Several of these serve one setting: Gleanings.old.md is to be hidden by `excludedPaths`, Chaff
 * and Straw are there to be deleted, Templates/Day.md is the template for new notes, and Vow.md
 * cites Ruth 1:1 under a topic, so that the verse has a highlight to lose or gain.
 */
const NOTES = {
  "Boaz.md": "A kinsman of Naomi",
  "Chaff.md": "",
  "Straw.md": "",
  "Gleanings.old.md": "",
  "Templates/Day.md": "What I have read today",
  "Topics/Kin/Vow.md": "[[Ruth 1:1]]",
};

/** A note to the left, and to the right the page of a topic beside Ruth 1. */
const PANES = [["Boaz.md"], ["topic://Kin", "bible://Ruth/1"]];

/** A second translation, of which one verse is enough. */
async function installTranslation(userData: string): Promise<void> {
  const resources = join(userData, "resources");
  await mkdir(join(resources, "bible"), { recursive: true });
  const filePath = join(resources, "bible/bible.loud.json");
  // Books hold chapters and chapters hold verses, so this is Ruth 1:1 alone. The capitals make its
  // text differ from the translation shown before.
  const books = { Ruth: [[{ text: "NOW IT CAME TO PASS" }]] };
  await writeFile(filePath, JSON.stringify({ schema: "bible-v2", translation: "LOUD", books }));
  const pack = { id: "bible.loud", kind: "bible", name: "The same in capitals", filePath };
  const registry = { version: 1, packs: { [pack.id]: pack } };
  await writeFile(join(resources, "registry.json"), JSON.stringify(registry));
}

interface Stage {
  page: Page;
  study: string;
}

const noteText = (page: Page) => page.getByRole("textbox", { name: "Note text" });
const verse = (page: Page) => page.locator('[data-verse="1"]');
/**
 * Runs in the page, where nothing from here can be reached; that is why both names travel as an
 * argument. With `pseudo` the style is that of, say, `::before`.
 */
const styleOf = (place: Locator, property: string, pseudo?: string) =>
  place.evaluate(
    (element, [property = "", pseudo]) => {
      return getComputedStyle(element, pseudo).getPropertyValue(property);
    },
    [property, pseudo],
  );

/** What one sees behind the dialog, which each of these settings changes at once. */
const SIGHTS: Partial<Record<string, (stage: Stage) => Promise<unknown>>> = {
  spellcheck: ({ page }) => noteText(page).getAttribute("spellcheck"),
  showLineNumbers: ({ page }) => page.locator(".cm-lineNumbers").count(),
  // Goes from one to none once `*.old.md` is typed.
  excludedPaths: ({ page }) => page.getByRole("button", { name: "Gleanings" }).count(),
  theme: ({ page }) => page.evaluate(() => document.documentElement.dataset.theme),
  bibleFontSize: ({ page }) => styleOf(verse(page), "font-size"),
  bibleLineHeight: ({ page }) => styleOf(verse(page), "line-height"),
  showVerseNumbers: ({ page }) => styleOf(verse(page).getByRole("button").first(), "opacity"),
  showTopicVerseHighlights: ({ page }) => styleOf(verse(page), "background-color"),
  translation: ({ page }) => verse(page).textContent(),
  showVerseRibbons: ({ page }) => styleOf(verse(page), "content", "::before"),
};

/** What comes of something that the person does, which each of these settings changes. */
const DEEDS: Partial<Record<string, (stage: Stage) => Promise<unknown>>> = {
  // Compares the last two characters: they are "--" when the typing is left alone, and something
  // else when the hyphens are turned into a dash.
  async smartTypography({ page }) {
    await noteText(page).click();
    await page.keyboard.press("Control+End");
    await page.keyboard.type("--");
    return (await noteText(page).textContent())?.slice(-2);
  },
  editorFontSize: ({ page }) => readAsPage(page, "font-size"),
  editorLineHeight: ({ page }) => readAsPage(page, "line-height"),
  async newNoteLocation(stage) {
    await makeNote(stage);
    // As long as there is no Inbox, the error's text serves as the value. After the change it is a
    // number, so the two differ without the folder having to exist at first.
    return readdir(join(stage.study, "Inbox")).then(({ length }) => length, String);
  },
  async confirmBeforeDelete({ page }) {
    // The deed is done twice, and one of the two times the note is really deleted. With two
    // candidates a row is left for the second time, whichever way the setting stood at first.
    const row = page.getByRole("button", { name: /^(Chaff|Straw)$/ }).first();
    const name = await row.textContent();
    await row.click({ button: "right" });
    await page.getByRole("menuitem", { name: "Delete" }).click();
    const question = page.getByRole("dialog");
    const gone = page.getByRole("button", { name: name ?? "", exact: true });
    // Either outcome ends the wait: a question has come up, or the row has gone. Counting dialogs
    // right after the click could miss a question that is still on its way.
    await expect
      .poll(async () => (await question.count()) > 0 || (await gone.count()) === 0)
      .toBe(true);
    const isAsked = (await question.count()) > 0;
    // Turns the question down, so the note stays and no dialog covers the page for the next row.
    await page.keyboard.press("Escape");
    return isAsked;
  },
  async newAttachmentLocation({ page, study }) {
    const countPictures = async () => {
      const paths = await readdir(study, { recursive: true });
      return paths.filter((path) => path.endsWith(".png")).length;
    };
    const before = await countPictures();
    // The picture is made inside the page, because a `DataTransfer` with a file in it can't be
    // handed over from the test.
    await noteText(page).evaluate((text) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File(["PNG"], "Barley.png", { type: "image/png" }));
      const event = { clipboardData, bubbles: true, cancelable: true };
      text.dispatchEvent(new ClipboardEvent("paste", event));
    });
    // Pictures are counted in the whole study, since before the change they go somewhere else.
    // Only when one more is on the disk does it mean anything that Inbox lacks it.
    await expect.poll(countPictures).toBeGreaterThan(before);
    return readdir(join(study, "Inbox")).then(
      (names) => names.includes("Barley.png"),
      () => false,
    );
  },
  async defaultNoteTemplate(stage) {
    await makeNote(stage);
    return noteText(stage.page).textContent();
  },
};

/** The setting counts from the next start on, of the program or of the model server. */
const AT_START = ["sourceMode", "aiLocalResourceMode"];

/** `renderer/media/recording/note-recorder.test.ts` tells what they change. */
const RECORDING = [
  ...["audioRecordingLocation", "audioRecordingPrefix", "audioRecordingFormat"],
  ...["videoRecordingLocation", "videoRecordingPrefix", "videoRecordingResolution"],
  ...["videoRecordingFrameRate", "videoRecordingFormat"],
  ...["recordingEchoCancellation", "recordingNoiseSuppression", "recordingAutoGain"],
  ...["transcriptionLanguage", "transcriptionShowTimestamps"],
];

/** Nothing reads them: the README says so. */
const ONLY_STORED = [
  ...["showHiddenFiles", "maxRecentFiles", "topicOverviewVerseLimit", "autoGenerateTopicColors"],
  ...["graphLinkDistance", "graphMinNodeDegree", "graphPhysicsEnabled", "graphShowTopicColors"],
  ...["verseAutocomplete", "saveDebounceMs"],
  ...["transcriptionAutoRun", "transcriptionPlacement"],
];

/**
 * The first two values refer to files in `NOTES`, the pattern to Gleanings.old.md and "Day" to the
 * template. A text setting without an entry here is emptied.
 */
const TYPED: Record<string, string> = {
  excludedPaths: "*.old.md",
  defaultNoteTemplate: "Day",
  audioRecordingPrefix: "Sermon",
  videoRecordingPrefix: "Baptism",
};

async function readAsPage(page: Page, property: string): Promise<string> {
  await noteText(page).click();
  await page.keyboard.press("Control+e");
  const words = page.locator(".reading-view, [style*='--rv-size']").first();
  await words.waitFor();
  const value = await styleOf(words, property);
  // Control+e leads from view to view in a circle of five. One press has reached the reading view,
  // and four more come back to the text field, which the following rows need; the names merely say
  // what is passed.
  for (const _view of ["map", "slides", "source", "live"]) await page.keyboard.press("Control+e");
  await noteText(page).waitFor();
  return value;
}

/** Makes a note in the pane to the left. */
async function makeNote({ page }: Stage): Promise<void> {
  await noteText(page).click();
  const tabs = page.getByRole("tab");
  const before = await tabs.count();
  // The click before this puts the focus into the left pane, so that the note opens there and Ruth
  // 1 stays in view at the right.
  await page.keyboard.press("Control+n");
  await expect.poll(() => tabs.count()).toBe(before + 1);
  await noteText(page).waitFor();
}

/** Opens the dialog at a pane. */
async function openPane(page: Page, label: string): Promise<Locator> {
  const dialog = page.getByRole("dialog", { name: "Settings" });
  // The shortcut is pressed only when the dialog is closed; with it open, this just moves on to
  // another pane.
  if ((await dialog.count()) === 0) await page.keyboard.press("Control+,");
  await dialog.getByRole("navigation").getByRole("button", { name: label, exact: true }).click();
  return dialog;
}

/** The control that belongs to the label of a row. */
function findControl(dialog: Locator, row: number): Locator {
  // Row and control are matched by position alone, counted from 0. This holds as long as each row
  // has one control with an id, in the order of `rows`, and nothing else on the pane has one.
  return dialog.locator(":is(input, select, [role=switch])[id]").nth(row);
}

async function change(dialog: Locator, place: Locator, control: SettingControl): Promise<void> {
  switch (control.kind) {
    case "switch":
      return place.click();
    case "number":
      // Has an effect only if the number isn't at its maximum already.
      return place.fill(String(control.max));
    case "text":
      return place.fill(TYPED[control.setting] ?? "");
    case "location":
      await place.selectOption("Specified folder");
      return dialog.getByLabel(`${control.name} — folder path`).fill("Inbox");
    case "choice":
    case "translation": {
      const [current, all] = [await place.inputValue(), await place.locator("option").all()];
      const values = await Promise.all(all.map((option) => option.getAttribute("value")));
      // Takes the last option that isn't the current one: of a, b, c it is c when a is set, and b
      // when c is set. The translations need a second one installed for this.
      await place.selectOption(values.findLast((value) => value !== current) ?? "");
    }
  }
}

/** What a pane's controls stand at. */
async function readPane(page: Page, { label }: SettingsTab): Promise<unknown[]> {
  const dialog = await openPane(page, label);
  const controls = dialog.locator("[role=switch], select, input");
  return controls.evaluateAll((all) =>
    all.map(
      (control) => control.getAttribute("aria-checked") ?? (control as HTMLInputElement).value,
    ),
  );
}

test("each row acts at once, and is kept", async () => {
  const first = await startProgram();
  const { page, folders } = first;
  await page.setViewportSize({ width: 1600, height: 900 }); // for both panes beside the list of notes
  const study = await makeStudy(folders.documents, {
    notes: NOTES,
    panes: PANES,
    focusedPane: 1,
    hasRightSidebar: false,
  });
  // Done before the study is opened, so that the second translation is there by the time its row
  // is reached.
  await installTranslation(folders.userData);
  await pickStudy(page, study);
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByRole("tab", { name: "Ruth 1" }).click();
  await verse(page).waitFor();
  const stage = { page, study };

  const panes: readonly SettingsTab[] = TABS.filter((tab) => "rows" in tab);
  for (const { label, rows = [] } of panes) {
    for (const [i, { control }] of rows.entries()) {
      await changeRow(label, i, control);
    }
  }
  async function changeRow(pane: string, row: number, control: SettingRow["control"]) {
    const setting = control.kind === "translation" ? "translation" : control.setting;
    const [see, act] = [SIGHTS[setting], DEEDS[setting]];
    const before = await (see ?? act)?.(stage);
    const dialog = await openPane(page, pane);
    await change(dialog, findControl(dialog, row), control);
    if (see) await expect.poll(() => see(stage), { message: setting }).not.toEqual(before);
    else if (!act) expect([...AT_START, ...RECORDING, ...ONLY_STORED]).toContain(setting);
    await page.keyboard.press("Escape");
    // The deed clicks and types in the note, which it can't do while the dialog lies over it.
    await dialog.waitFor({ state: "detached" });
    if (act) expect(await act(stage), setting).not.toEqual(before);
  }

  const chosen = [];
  for (const pane of panes) chosen.push(await readPane(page, pane));
  await first.closeWindow();
  const second = await startProgram({ folders });
  await second.page.getByRole("button", { name: "Open an existing folder" }).click();
  await second.page.getByTitle(study).click();
  // Waits until the study is back, and in source mode: `sourceMode` is one of the settings that
  // count from the next start on.
  await second.page.getByText("Source · Press").waitFor({ state: "attached" });
  const kept = [];
  for (const pane of panes) kept.push(await readPane(second.page, pane));
  expect(kept).toEqual(chosen);
}, 240_000);
