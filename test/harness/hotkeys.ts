import type { Locator, Page } from "playwright-core";
import { findDrawing } from "./dialogs";

/** A key that the program names, and what it says beside it. */
export type NamedKey = [keys: string, text: string];

/** Finds the keys that are named in sight: in a sign of their own, or at the end of a tip. */
export function findKeys(place: Locator): Promise<NamedKey[]> {
  return place.evaluate((place) => {
    const find = (selector: string) =>
      Array.from(place.querySelectorAll<HTMLElement>(selector)).filter(
        (element) => element.checkVisibility() && !element.closest("[inert], [aria-disabled=true]"),
      );
    const signs = find("kbd").map((sign): NamedKey => {
      const beside = sign.previousElementSibling ?? sign.parentElement;
      const label = beside?.querySelector("span") ?? beside;
      return [sign.textContent ?? "", label?.textContent ?? ""];
    });
    const tips = find("[title]").map(({ title }): NamedKey => {
      const [, text = "", keys = ""] = /^(.+) \((.+)\)$/.exec(title) ?? [];
      return [keys, text];
    });
    return [...signs, ...tips].filter(([keys]) => keys !== "");
  });
}

/** Those of the whole menu bar, but for items that can't be chosen. */
export async function findMenuKeys(page: Page): Promise<NamedKey[]> {
  await page.keyboard.press("Alt");
  const menuBar = await findDrawing(page, "menubar");
  await page.keyboard.press("ArrowDown"); // opens the first
  const found: NamedKey[] = [];
  for (const label of await menuBar.locator("[aria-haspopup]").allTextContents()) {
    const menu = menuBar.getByRole("menu", { name: label });
    await menu.waitFor();
    found.push(...(await findKeys(menu)));
    await page.keyboard.press("ArrowRight");
  }
  const closed = page.waitForEvent("framedetached");
  await page.keyboard.press("Escape");
  await closed;
  return found;
}

/** Those of the palette. */
export async function findPaletteKeys(page: Page): Promise<NamedKey[]> {
  await page.keyboard.press("Control+p");
  const list = page.getByRole("listbox");
  const row = list.getByRole("option").first();
  const count = Number(await row.getAttribute("aria-setsize"));
  const found: NamedKey[] = [];
  for (let i = 0; i < count; i++) {
    if (i % 10 === 0) found.push(...(await findKeys(list))); // only the rows in view are drawn
    await page.keyboard.press("ArrowDown");
  }
  await page.keyboard.press("Escape");
  return found;
}

/** What is held, as the browser counts it. */
const HELD: Record<string, number> = { Alt: 1, Ctrl: 2, Shift: 8 };

/** Where signs stand on the usual keyboard, and their numbers. */
const PLACES: Record<string, [code: string, keyCode: number]> = {
  "\\": ["Backslash", 220],
  "[": ["BracketLeft", 219],
  "]": ["BracketRight", 221],
  "+": ["Equal", 187],
  "-": ["Minus", 189],
  "0": ["Digit0", 48],
  ",": ["Comma", 188],
  Escape: ["Escape", 27],
  F11: ["F11", 122],
};

/** Presses keys as the program names them, "Ctrl+Shift+G", so that the browser's own hear them too. */
export async function pressNamed(page: Page, keys: string): Promise<void> {
  const [last = "", ...held] = keys.split(/\+(?=.)/).reverse();
  const name = last === "Esc" ? "Escape" : last;
  const isLetter = /^[A-Z]$/.test(name);
  const [code, keyCode] = PLACES[name] ?? [`Key${name}`, name.charCodeAt(0)];
  const key = isLetter && !held.includes("Shift") ? name.toLowerCase() : name;
  const devTools = await page.context().newCDPSession(page);
  for (const type of ["rawKeyDown", "keyUp"] as const) {
    await devTools.send("Input.dispatchKeyEvent", {
      type,
      key,
      code,
      modifiers: held.reduce((sum, modifier) => sum + (HELD[modifier] ?? 0), 0),
      // Only with a native code does the press reach the browser's own commands.
      windowsVirtualKeyCode: keyCode,
      nativeVirtualKeyCode: keyCode,
    });
  }
  await devTools.detach();
}
