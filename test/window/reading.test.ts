/*
 * Drives the reading view in a real page: deleting embeds, following links, scrolling by key,
 * playing a recording, and keeping the reader's place while the note changes or pictures load.
 * Before each test a fixture study is copied, given extra files and opened, so `study`, `note`,
 * `program` and `page` are assigned anew per test. A test begins with focus in the editor and
 * switches over with `startReading`. Effects outside the page are checked where they land: in the
 * note's file, the trash or the list of opened things.
 */
import { copyFile, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { beforeEach, expect, test } from "vitest";
import { copyFixtureStudy } from "../harness/fixture-study";
import { shareProgram } from "../harness/program";
import { fillStudy, pickStudy } from "../harness/study";
import { listTrash } from "../harness/trash";

const PICTURE = "attachments/Psalm 119, א to ת.png";

declare global {
  interface Window {
    /** What has moved on the page by itself. */
    shifts: string[];
  }
}

/**
 * Declares only the field that is read here. A source's node is null once its element has left the
 * document.
 */
interface LayoutShift extends PerformanceEntry {
  sources: { node: Node | null }[];
}

let study: string;
let note: string;
let program: Awaited<ReturnType<typeof shareProgram>>;
let page: Page;

/**
 * These are functions because `page` has no value until `beforeEach` has run.
 */
const writing = () => page.getByRole("textbox", { name: "Note text" });
const prose = () => page.locator(".rv-prose");
const scrollTop = () => page.locator(".rv-container").evaluate((element) => element.scrollTop);

beforeEach(async () => {
  program = await shareProgram();
  ({ page } = program);
  study = await copyFixtureStudy(program.folders.documents);
  note = join(study, "A week in the Psalms.md");
  // An empty file will do, as only the path that gets opened is looked at.
  await writeFile(join(study, "attachments/Handout.docx"), "");
  const text = await readFile(note, "utf8");
  // Adds what later tests look for: the chip, the link to the pictures, and a closing "End." after
  // which the first test types.
  await writeFile(note, `${text}\n![[attachments/Handout.docx]]\n\n[[Pictures]]\n\nEnd.`);
  // Two names for one picture let a route hold back the second while the first loads.
  for (const name of ["0", "1"]) {
    await copyFile(join(study, PICTURE), join(study, `Picture ${name}.png`));
  }
  // 31 characters times 120 make 3,720, enough to put the second picture well below the first.
  const words = "In the beginning was the Word. ".repeat(120);
  const pictures = `![[Picture 0.png|First]]\n\n${words}\n\n![[Picture 1.png|Second]]\n\n${words}`;
  await writeFile(join(study, "Pictures.md"), pictures);
  await fillStudy(study, { panes: [["A week in the Psalms.md"]] });
  await pickStudy(page, study);
  // Control+End and Control+e go to whatever has the focus, so it has to be in the editor first.
  await writing().focus();
});

async function startReading(): Promise<void> {
  await page.keyboard.press("Control+e");
  await prose().waitFor();
}

/** A click would scroll to its place at first, which closes the menu a moment later. */
async function openMenu(place: Locator): Promise<void> {
  await place.hover();
  // The hover has already scrolled the place into view. One frame later that scroll has been told
  // of, and the right click needs no other.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await place.click({ button: "right" });
}

test("deletes a picture and its place in a note that was just typed in, and no other's file", async () => {
  await page.keyboard.press("Control+End");
  // The embed has the same base name as `Picture 0.png` at the study's root but another folder. A
  // deletion that went by the name alone would take the wrong file.
  await page.keyboard.type(" A last sentence. ![[old/Picture 0.png|One elsewhere]]");
  await startReading();
  const picture = prose().getByAltText("The stanzas of Psalm 119");
  await openMenu(picture);
  await page.getByText("Delete image").click();
  await page.getByRole("button", { name: "Move to trash" }).click();
  await page.getByText('Moved "Psalm 119, א to ת.png" to Trash.').waitFor();

  await picture.waitFor({ state: "detached" });
  const elsewhere = prose().getByAltText("One elsewhere");
  await openMenu(elsewhere);
  await page.getByText("Delete image").click();
  await page.getByText("Its file lies in another folder, and stays.").waitFor();
  await page.getByRole("button", { name: "Remove", exact: true }).click();
  await elsewhere.waitFor({ state: "detached" });
  // One entry in all: removing the second embed took its place in the note and no file.
  expect(await listTrash(program.folders.home)).toEqual([join(study, PICTURE)]);
  // The embed stood between two blank lines, so taking it out leaves four line breaks after
  // "fourteenth.". "End. A last" shows that the words typed just before reading were saved as
  // well. The `s` flag lets `.*` run across lines.
  await expect.poll(() => readFile(note, "utf8")).toMatch(/fourteenth\.\n\n\n\n>.*End\. A last/s);
});

test("links lead to other notes, and Back to the same place", async () => {
  await startReading();
  const link = prose().getByRole("link", { name: "Psalm 23", exact: true });
  await link.scrollIntoViewIfNeeded();
  // A link that isn't shown counts as 0, so the poll goes on as moved if it stood more than 1
  // pixel down.
  const readTop = async () => (await link.boundingBox())?.y ?? 0;
  const top = await readTop();
  const hasMoved = async () => Math.abs((await readTop()) - top) > 1;
  await link.click();
  // Without this wait, the check after Back could pass on the page that was never left.
  await expect.poll(() => link.count()).toBe(0);
  await page.getByRole("button", { name: "Navigate back" }).click();
  await expect.poll(hasMoved).toBe(false);

  await link.click({ modifiers: ["Control"] });
  await page.getByRole("tab", { name: "Psalm 23", selected: true }).waitFor();
  // With Control the other note got its own tab, so the way back is by the first tab, which must
  // have kept its place too.
  await page.getByRole("tab", { name: "A week in the Psalms" }).click();
  await expect.poll(hasMoved).toBe(false);
});

test("the keys scroll the page that stands in place of the editor", async () => {
  // Reading has to begin far down, since from the top PageUp could not make `scrollTop` any
  // smaller.
  await page.keyboard.press("Control+End");
  await startReading();
  const before = await scrollTop();
  await page.keyboard.press("PageUp");
  await expect.poll(scrollTop).toBeLessThan(before);
});

test("a PDF and a recording have their menu, and the recording plays", async () => {
  await startReading();
  for (const [place, entry] of [
    [".rv-pdf", "Delete PDF"],
    [".cm-audio-waveform", "Delete recording"],
  ] as const) {
    await openMenu(page.locator(place));
    await page.getByText(entry).waitFor();
    // Closes the menu before the next round opens another.
    await page.keyboard.press("Escape");
  }
  const audio = page.locator("audio");
  await page.getByRole("button", { name: "Play", exact: true }).click();
  // A time above 0 shows that the sound really runs, not merely that the button was pressed.
  await expect
    .poll(() => audio.evaluate(({ currentTime }: HTMLAudioElement) => currentTime), {
      timeout: 10_000,
    })
    .toBeGreaterThan(0);
});

test("a change by another program leaves the reader in their place", async () => {
  await startReading();
  const heading = prose().getByRole("heading", { name: "Saturday" });
  await heading.scrollIntoViewIfNeeded();
  const top = (await heading.boundingBox())?.y ?? 0;
  const text = await readFile(note, "utf8");
  await writeFile(note, text.replace("## The plan", `${"New words.\n\n".repeat(20)}## The plan`));
  await prose().getByText("New words.").first().waitFor({ state: "attached" });
  // Read once and not polled: the heading must be in its place, to within a pixel, as soon as the
  // new words are in the page.
  expect(Math.abs(((await heading.boundingBox())?.y ?? 0) - top)).toBeLessThanOrEqual(1);
});

test("a chip opens its file, and a web link the browser", async () => {
  await startReading();
  await prose().getByRole("link", { name: "attachments/Handout.docx" }).click();
  await prose().getByRole("link", { name: "free edition" }).click();
  // Both are listed in the order of the clicks. The note names the file relative to the study, but
  // it is opened by its full path.
  await expect
    .poll(program.opened)
    .toEqual([join(study, "attachments/Handout.docx"), "https://www.gutenberg.org/ebooks/10"]);
});

test("nothing moves while pictures load further down", async () => {
  // The promise's callback runs at once, so `release` is the real one before any request can wait
  // for it.
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Matches `Picture 1.png` but not `Picture 0.png`, with the space encoded as in the URL. It has
  // to be set before the note with the pictures is opened.
  await page.route(/Picture%20[1-9]/, async (route) => {
    await released;
    await route.continue();
  });
  await page.evaluate(() => {
    window.shifts = [];
    new PerformanceObserver((list) => {
      const shifts = list.getEntries() as LayoutShift[];
      const nodes = shifts.flatMap(({ sources }) => sources.map(({ node }) => node));
      // Counts only what moves inside the container. The search starts at the node's parent, so a
      // shift of the container itself is left out.
      const moved = nodes.filter((node) => node?.parentElement?.closest(".rv-container"));
      window.shifts.push(...moved.map((node) => String(node?.textContent)));
    }).observe({ type: "layout-shift" });
  });

  await startReading();
  await prose().getByRole("link", { name: "Pictures" }).click();
  await prose().getByAltText("First").waitFor();
  expect(await scrollTop()).toBe(0);
  release();
  // The natural width is 0 until the picture's data has arrived.
  const isLoaded = () =>
    prose()
      .getByAltText("Second")
      .evaluate((picture: HTMLImageElement) => picture.naturalWidth > 0);
  await expect.poll(isLoaded).toBe(true);
  // Shifts are reported after a frame is drawn. Waiting for a frame and then a task gives the
  // observer its turn before the list is read.
  await page.evaluate(
    () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))),
  );
  expect(await page.evaluate(() => window.shifts)).toEqual([]);
});
