/*
 * Checks the tour for newcomers and the guide in a running window. The tour is walked through by
 * keyboard, with the light measured at each step, and it must give way to a person who has begun
 * to write. The guide is opened by command, button and menu, and the tests follow where keys go
 * while it loads, while it is open and once it is closed.
 */
import { readdir } from "node:fs/promises";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { TOUR_STEPS } from "../../renderer/tour/tour-steps";
import { chooseInMenu } from "../harness/menu-bar";
import { startProgram } from "../harness/program";
import { makeStudy, openStudy, pickStudy } from "../harness/study";

const NOTES = { "Ruth.md": "She met Boaz." };

/** How far the light is from the element that a step explains, in px. */
function measureSpotlight(page: Page, selector: string): Promise<number> {
  // The selector is handed over as an argument, because the function runs in the page and can't
  // see the test's variables.
  return page.evaluate((selector) => {
    const target = document.querySelector(selector)?.getBoundingClientRect();
    const light = document.querySelector('[class*="spotlight"]')?.getBoundingClientRect();
    // Infinity fails the comparison in the caller's poll, which thus goes on until both elements
    // are there.
    if (!target || !light) return Number.POSITIVE_INFINITY;
    const edges = ["left", "top", "right", "bottom"] as const;
    // The worst edge counts: if the left ones are 0.5 px apart and the other three agree, the
    // result is 0.5.
    return Math.max(...edges.map((edge) => Math.abs(target[edge] - light[edge])));
  }, selector);
}

test.each([
  { width: 1280, height: 820 },
  { width: 720, height: 480 },
])("the tour leads through a window of $width × $height by keyboard, once", async (size) => {
  const { page, folders } = await startProgram({ isNewcomers: true });
  await page.setViewportSize(size);
  await pickStudy(page, await makeStudy(folders.documents, { notes: NOTES }));
  for (const [i, { title, targetSelector }] of TOUR_STEPS.entries()) {
    // The 8 is written out, so a change in the number of steps has to be made here as well.
    const name = `Onboarding step ${i + 1} of 8: ${title}`;
    const card = page.getByRole("dialog", { name });
    await card.waitFor();
    await expect.poll(() => measureSpotlight(page, targetSelector)).toBeLessThan(1);
    const box = await card.boundingBox();
    // The foot of the card must lie within the window, which is hardest in the low one of 480 px.
    expect((box?.y ?? 0) + (box?.height ?? 0)).toBeLessThanOrEqual(size.height);
    // The keys take turns, Enter on the first step and Space on the second, so that both are shown
    // to lead on.
    await page.keyboard.press(i % 2 === 0 ? "Enter" : "Space");
  }
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.reload();
  // Counting doesn't wait, so the page has to be drawn before the absence of the tour means
  // anything.
  await page.getByRole("button", { name: "Begin a new study" }).waitFor();
  expect(await page.getByRole("region", { name: "Onboarding tour" }).count()).toBe(0);
});

test("the tour waits for the next study when one has begun to write", async () => {
  const { page, folders } = await startProgram({ isNewcomers: true });
  const study = await makeStudy(folders.documents, {});
  await pickStudy(page, study);
  await page.getByRole("button", { name: "New note" }).first().waitFor();
  await page.keyboard.press("Control+N");
  // With 60 ms for each of the 16 keys this takes about a second, which gives the tour time to
  // appear if it were going to.
  await page.keyboard.type("My first thought", { delay: 60 });
  await page.keyboard.press("Enter");
  await expect.poll(() => readdir(study)).toContain("My first thought.md");
  const tour = page.getByRole("dialog", { name: "Onboarding step 1" });
  expect(await tour.count()).toBe(0);

  // The tour was only put off: the same study, opened anew, brings it.
  await page.reload();
  await pickStudy(page, study);
  await tour.waitFor();
});

test("what is typed for the guide while it loads goes into no note", async () => {
  const { page } = await openStudy({ notes: NOTES, panes: [["Ruth.md"]] });
  const note = page.locator(".cm-content");
  await note.click();
  // Holds back the guide's script for 300 ms, so that "graph" is typed before the guide can be
  // there.
  await page.route(/HelpModal.*\.js/, async (route) => {
    await sleep(300);
    await route.continue();
  });
  await page.keyboard.press("Control+P");
  await page.keyboard.type("open help");
  await page.keyboard.press("Enter");
  await page.keyboard.type("graph");
  const guide = page.getByRole("dialog", { name: "Help & Knowledge Base" });
  await guide.waitFor();
  await page.keyboard.press("Escape");
  await guide.waitFor({ state: "detached" });
  await page.keyboard.type("!");
  // The mark shows that the keyboard is back in the note. It may stand at either end, depending on
  // where the click put the caret, but any letter of "graph" would fail the match.
  expect(await note.textContent()).toMatch(/^(!She met Boaz\.|She met Boaz\.!)$/);
});

test("the guide opens from its button and the menu, with the feedback above it", async () => {
  const { page } = await openStudy({ notes: NOTES });
  const guide = page.getByRole("dialog", { name: "Help & Knowledge Base" });
  const feedback = page.getByRole("dialog", { name: "Send feedback" });
  const search = guide.getByLabel("Search help…");

  await page.getByRole("button", { name: "Help & Guide" }).click();
  await guide.getByText("79 articles").waitFor();
  await page.keyboard.type("the shepherd]]");
  await guide.getByText("1 article", { exact: true }).waitFor();
  await guide.getByRole("heading", { name: "Link notes to each other" }).waitFor();
  // One more sign turns the search that found one article into one that finds none.
  await page.keyboard.type("!");
  await guide.getByText("Nothing here yet. Try a different search.").waitFor();
  await guide.getByRole("button", { name: "Clear search" }).click();
  await guide.getByRole("heading", { name: "Link notes to each other" }).waitFor();
  await guide.getByRole("button", { name: "Maps & Atlas" }).click();
  await guide.getByRole("heading", { name: "Open the atlas" }).waitFor();

  await guide.getByRole("button", { name: "Send feedback" }).click();
  await feedback.waitFor();
  // The guide's search can be reached even while the feedback is above it.
  await page.keyboard.press("Control+K");
  await expect.poll(() => search.evaluate((field) => field.matches(":focus"))).toBe(true);
  // Escape takes one layer at a time: the feedback goes first, although the focus is in the guide,
  // and the second press closes the guide.
  await page.keyboard.press("Escape");
  await feedback.waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await guide.waitFor({ state: "detached" });

  await chooseInMenu(page, "Help", "Documentation");
  await guide.getByText("79 articles").waitFor(); // it begins anew
  // A click in the corner of the window lies outside the guide and closes it.
  await page.mouse.click(5, 5);
  await guide.waitFor({ state: "detached" });
  await chooseInMenu(page, "Help", "Report Issue");
  await feedback.waitFor();
});
