import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startProgram } from "../harness/program";
import { openStudy } from "../harness/study";

async function openRuth() {
  const program = await openStudy({ notes: { "Ruth.md": "Your people shall be my people" } });
  await program.page.getByRole("toolbar", { name: "Workspace dock" }).waitFor();
  return { ...program, ...toolsFor(program.page) };
}

function toolsFor(page: Page) {
  return {
    button: (name: string) => page.getByRole("button", { name, exact: true }),
    tab: (name: string) => page.getByRole("tab", { name, selected: true }),
    async runCommand(words: string) {
      await page.keyboard.press("Control+p");
      await page.keyboard.type(words);
      await page.keyboard.press("Enter");
    },
  };
}

test("a place of the atlas has one note, however often it is clicked", async () => {
  const { page, button, tab, runCommand, study } = await openRuth();
  await button("Atlas").click();
  await page.getByLabel("Choose biblical era").selectOption("Apostolic Era");
  const ephesus = button("Ephesus");
  expect(await ephesus.getAttribute("data-has-note")).toBeNull();
  await ephesus.locator("circle").dblclick({ force: true });
  await tab("Ephesus").waitFor();
  await page.getByText("until the silversmiths rose").waitFor();
  await page.keyboard.type("Great is Diana");

  await runCommand("atlas");
  await expect.poll(() => ephesus.getAttribute("data-has-note")).toBe("true");
  await page.getByText("Ephesus", { exact: true }).click();
  await tab("Ephesus").waitFor();
  expect(await readdir(join(study, "locations"))).toEqual(["Ephesus.md"]);
  const text = await readFile(join(study, "locations/Ephesus.md"), "utf8");
  expect(text).toMatch(
    /^---\nplace: ephesus\nlat: 37.941\nlng: 27.342\n---\n\n_Paul .+_\n\nGreat is Diana$/,
  );
});

test("a place opens from a pane that has not been focused yet", async () => {
  const { page, button, runCommand, study } = await openRuth();
  await runCommand("atlas");
  await page.getByRole("group", { name: "Biblical places" }).waitFor();
  await runCommand("side-by-side");
  await page.getByRole("heading", { name: "Genesis 1" }).waitFor();
  const haran = await button("Haran").locator("circle").boundingBox();
  await page.mouse.move((haran?.x ?? 0) + 1, (haran?.y ?? 0) + 1);
  await page.mouse.down(); // the header goes, and the map moves up
  await page.getByRole("banner").waitFor({ state: "detached" });
  await page.mouse.up();
  await expect.poll(() => readdir(join(study, "locations")).catch(() => [])).toEqual(["Haran.md"]);
});

test("the atlas takes the header's room, and the keyboard, dock and sidebar lead out of it", async () => {
  const { page, button, tab, runCommand } = await openRuth();
  const map = page.getByRole("group", { name: "Biblical places" });
  const header = page.getByRole("banner");
  const openAtlas = async () => {
    await runCommand("atlas");
    await map.waitFor();
    expect(await header.count()).toBe(0);
  };
  await openAtlas();
  await page.keyboard.press("Control+w");
  await map.waitFor({ state: "detached" });
  await header.waitFor();

  await openAtlas();
  await button("Notes").click(); // in the dock
  await button("Ruth").click();
  await tab("Ruth").waitFor();

  await openAtlas();
  await button("Open Bible").click();
  await page.getByRole("heading", { name: "Genesis 1" }).waitFor();
});

test("a reading plan goes on where it was left, also after a restart", async () => {
  const { page, button, runCommand, closeWindow, folders, study } = await openRuth();
  await runCommand("bible verses");
  await page.getByRole("button", { name: "Reading plans" }).click();
  const plan = page.getByRole("button", { name: /^The Story in 30 Days/ });
  await plan.click();
  await button("Genesis 3").click();
  await page.getByRole("heading", { name: "Genesis 3" }).waitFor();
  await plan.getByText("1 / 30").waitFor();
  await closeWindow();

  const { page: next } = await startProgram({ folders });
  await next.getByRole("button", { name: "Open an existing folder" }).click();
  await next.getByTitle(study).click();
  await next.getByRole("tab", { name: "Reading Plan" }).click();
  await next.getByText("1 / 30 · 3%").waitFor();
});
