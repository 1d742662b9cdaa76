/*
 * Checks that an arrangement of panes and tabs outlives a restart, that nothing on the page jumps
 * by itself, and that two browser tabs on one program each follow their own study. `readTabs`
 * turns the arrangement into plain lists, which can be compared before and after, and
 * `watchLayout` gathers the browser's layout shifts. The restart works because the second program
 * gets the `folders` of the first, after that one has closed.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { sharedBrowser } from "../harness/browser";
import { endAfterwards } from "../harness/endings";
import { finishTour, runProgram, startProgram } from "../harness/program";
import { pickStudy } from "../harness/study";

/** The tabs of each pane from left to right; the active one with "*". */
async function readTabs(page: Page): Promise<string[][]> {
  // The tabs are looked for in the element that follows each tablist.
  const strips = await page.getByRole("tablist").locator("+ *").all();
  const places = await Promise.all(
    strips.map(async (strip) => ({
      left: (await strip.boundingBox())?.x ?? 0,
      tabs: await strip
        .getByRole("tab")
        .evaluateAll((tabs) =>
          tabs.map((tab) => tab.textContent + (tab.ariaSelected === "true" ? "*" : "")),
        ),
    })),
  );
  // Sorted by position on the screen, because the order in the document need not be the one that
  // is seen.
  return places.toSorted((a, b) => a.left - b.left).map(({ tabs }) => tabs);
}

/** Hands back what has moved by itself on the page since it was asked last. */
async function watchLayout(page: Page): Promise<() => Promise<number[]>> {
  const shifts = await page.evaluateHandle(() => {
    const shifts: number[] = [];
    new PerformanceObserver((list) => {
      shifts.push(...list.getEntries().map(({ startTime }) => startTime));
    }).observe({ type: "layout-shift", buffered: true });
    return shifts;
  });
  await page.waitForTimeout(500); // for what has moved before
  // `splice(0)` empties the list as it reads it, so each call tells only of shifts since the last
  // one. `buffered` also brings in those from before the observer was made.
  return () => shifts.evaluate((shifts) => shifts.splice(0));
}

test("the starter study opens, and stands as it was arranged after a restart", async () => {
  const first = await startProgram();
  const { page } = first;
  const shifts = await watchLayout(page);
  expect(await shifts()).toEqual([]);
  await page.getByRole("button", { name: "Open guided starter study" }).click();
  await page.getByText("Edit anything here").waitFor();
  expect(await readTabs(page)).toEqual([["Start Here*"]]);
  await shifts(); // what follows the click
  await page.waitForTimeout(3000); // by now all notes are taken in
  expect(await shifts()).toEqual([]);

  await page.getByRole("button", { name: "Show sidebar" }).click();
  // Looks in the list of notes alone, as the same words may stand on a tab or in a text.
  const note = (name: string) =>
    page.locator("[data-tour=notes-library]").getByText(name, { exact: true }).first();
  await note("Green grass").click();
  await page.getByRole("tab", { name: "Start Here" }).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Pin tab" }).click();
  // Each round adds a pane with a single note, beside the first pane with Start Here and Green
  // grass; hence the lengths 2, 1, 1.
  for (const name of ["The good shepherd", "One of a hundred"]) {
    await page.getByRole("button", { name: "Split pane" }).click();
    await note(name).click();
  }
  const arranged = await readTabs(page);
  expect(arranged.map((tabs) => tabs.length)).toEqual([2, 1, 1]);
  expect(await first.closeWindow()).toBe(0);

  const second = await startProgram({ folders: first.folders });
  await second.page.getByRole("button", { name: "Open an existing folder" }).click();
  await second.page
    .getByRole("button", { name: /Quillmarsh Starter Study/ })
    .first()
    .click();
  // Polled because tabs come back one after another; names, order and the active tab of each pane
  // must all agree.
  await expect.poll(() => readTabs(second.page), { timeout: 20_000 }).toEqual(arranged);
});

test("each of two tabs hears what happens in its own study", async () => {
  const { output, folders } = await runProgram({ args: ["--no-window"] });
  await expect.poll(output, { timeout: 20_000 }).toContain("is ready");
  const [address = ""] = /http:\S+/.exec(output()) ?? [];
  const browser = await sharedBrowser();
  const openTab = async (name: string) => {
    // `browser.newPage` gives each tab a context of its own, so the two share no storage and are
    // told apart by the program alone.
    const tab = await browser.newPage();
    endAfterwards(() => tab.close());
    await tab.goto(address);
    await finishTour(tab);
    const study = join(folders.documents, name);
    await mkdir(study, { recursive: true });
    await pickStudy(tab, study);
    await tab.getByRole("button", { name: "Show sidebar" }).click();
    return { tab, study };
  };
  const ruth = await openTab("Ruth");
  // Opened second, so that Job is the study the program was given last when the changes in Ruth
  // are made.
  await openTab("Job");
  await ruth.tab.bringToFront();
  await ruth.tab.evaluate(() => dispatchEvent(new Event("focus"))); // without a screen every tab has it
  // The first one may only show that the folder was listed again.
  for (const name of ["Gleaning", "Threshing"]) {
    await writeFile(join(ruth.study, `${name}.md`), "");
    await ruth.tab.getByRole("list", { name: "Notes" }).getByText(name).waitFor();
  }
});
