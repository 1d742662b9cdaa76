import { basename, dirname } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { Frame, Page } from "playwright-core";

const DRAWING_TIMEOUT_MS = 25_000;

/** The dialog that the program draws over its page. */
export function findDialog(page: Page): Promise<Frame> {
  return findDrawing(page, "heading");
}

/**
 * What the program draws over its page, once it shows an element with that role. It has the locators
 * of any page, though the page itself can't reach it.
 */
export async function findDrawing(page: Page, role: "heading" | "menubar"): Promise<Frame> {
  const giveUpAt = Date.now() + DRAWING_TIMEOUT_MS;
  while (Date.now() < giveUpAt) {
    const frame = page.frame("quillmarsh-overlay");
    // It is there a moment before its content.
    if (await frame?.getByRole(role).isVisible()) return frame as Frame;
    await sleep(10);
  }
  throw new Error(`The program has drawn no ${role}`);
}

/**
 * Answers the program's dialog like a person: with a folder, with a place to save to, or with one or
 * more files of a folder.
 *
 *     const chosen = page.evaluate(() => window.api.study.pickFolder());
 *     await chooseInDialog(page, study);
 *     expect(await chosen).toBe(study);
 */
export async function chooseInDialog(page: Page, path: string, ...more: string[]): Promise<void> {
  const dialog = await findDialog(page);
  const wantsFolder = await dialog.getByRole("button", { name: /^Choose "/ }).isVisible();
  await typePath(dialog, more.length > 0 ? dirname(path) : path);
  if (wantsFolder) await dialog.getByRole("button", { name: `Choose "${basename(path)}"` }).click();
  if (more.length === 0) return;
  for (const file of [path, ...more]) {
    await dialog.getByRole("option", { name: basename(file), exact: true }).click({
      modifiers: file === path ? [] : ["ControlOrMeta"],
    });
  }
  await dialog.getByRole("button", { name: /^Choose/ }).click();
}

async function typePath(dialog: Frame, path: string): Promise<void> {
  await dialog.getByRole("button", { name: "Type a path" }).click();
  const field = dialog.getByRole("textbox", { name: "Path" });
  await field.fill(path);
  await field.press("Enter");
}
