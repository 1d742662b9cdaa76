/*
 * Checks in a running window that the theme outlasts a restart, and that the page recovers from an
 * error while it is drawn. The theme button names the theme it leads to, so the tests use it both
 * to switch and to tell which theme is on.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { defaultSettings } from "../../shared/settings";
import { startProgram } from "../harness/program";

const toLight = (page: Page) => page.getByRole("button", { name: "Switch to light theme" });
const toDark = (page: Page) => page.getByRole("button", { name: "Switch to dark theme" });

/**
 * Reads the computed colour, so the tests compare what is drawn rather than what is stored.
 */
const background = (page: Page) =>
  page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor);

test("changes the theme and keeps it after a restart", async () => {
  const first = await startProgram();
  const dark = await background(first.page);
  expect(dark).toBe("rgb(10, 10, 10)");
  await toLight(first.page).click();
  await toDark(first.page).waitFor();
  const light = await background(first.page);
  expect(light).not.toBe(dark);
  // The first program must have ended before the next one starts on the same folders.
  expect(await first.closeWindow()).toBe(0);

  const { page } = await startProgram({ folders: first.folders });
  expect(await background(page)).toBe(light);
  // The page comes with its theme: there is no dark flash before the settings are read.
  expect(await page.evaluate(async () => (await fetch("/")).text())).toContain(
    'data-theme="light"',
  );
  await toDark(page).click();
  await toLight(page).waitFor();
});

test("goes on, or begins anew, after an error while drawing", async () => {
  const { page } = await startProgram();
  const settings = { ...defaultSettings(), theme: "system" as const };
  await page.evaluate((settings) => window.api.settings.write(settings), settings);
  // The system's colours are asked for while the page is drawn.
  await page.addInitScript(() => {
    // An init script runs on every load ahead of the page's own scripts, so the replacement is in
    // place from the next reload on.
    const { matchMedia } = window;
    window.matchMedia = (query) => {
      // Session storage outlasts a reload, and so does the fault. Any text but the empty one turns
      // it on.
      if (sessionStorage.getItem("fault")) throw new Error("No colours today");
      // The browser's matchMedia has to be called on the window, hence the call.
      return matchMedia.call(window, query);
    };
  });
  const setFault = (fault: string) =>
    page.evaluate((fault) => sessionStorage.setItem("fault", fault), fault);
  const errorScreen = page.getByRole("alert");
  // The name matches as a part of the label, so the button counts in either theme.
  const firstPage = page.getByRole("button", { name: "Switch to" });

  await setFault("yes");
  await page.reload();
  await errorScreen.getByText("No colours today").first().waitFor();

  await setFault("");
  await errorScreen.getByRole("button", { name: "Try to continue" }).click();
  await firstPage.waitFor();

  // The fault is set anew because the second way out, a reload, needs an error screen of its own.
  await setFault("yes");
  await page.reload();
  await errorScreen.waitFor();
  await setFault("");
  await errorScreen.getByRole("button", { name: "Reload" }).click();
  await firstPage.waitFor();
});
