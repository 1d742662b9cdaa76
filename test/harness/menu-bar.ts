import type { Frame, Page } from "playwright-core";
import { findDrawing } from "./dialogs";

/** Brings up the program's menu bar with the Alt key, and opens one of its menus by mouse. */
export async function openMenu(page: Page, label: string): Promise<Frame> {
  await page.keyboard.press("Alt");
  const frame = await findDrawing(page, "menubar");
  await frame.getByRole("menuitem", { name: label, exact: true }).click();
  return frame;
}

/** Chooses an item of the menu bar by mouse. */
export async function chooseInMenu(page: Page, menu: string, item: string): Promise<void> {
  const frame = await openMenu(page, menu);
  const closed = page.waitForEvent("framedetached");
  await frame.getByRole("menu").getByRole("menuitem", { name: item }).click();
  await closed;
}
