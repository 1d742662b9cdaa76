/*
 * Photographs a page once dark and once light by setting the `data-theme` attribute of its root
 * element, then puts back the value that it read before the first switch.
 */
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";

const PICTURES = join(import.meta.dirname, "../pictures");

/** Takes the page in both themes: `test/pictures/<name>-dark.png` and `<name>-light.png`. */
export async function takePictures(page: Page, name: string): Promise<void> {
  await mkdir(PICTURES, { recursive: true });
  const before = await page.evaluate(() => document.documentElement.dataset.theme);
  for (const theme of ["dark", "light"]) {
    await showTheme(page, theme);
    // Waits for fonts that are still loading, or the picture could show text in a fallback face.
    await page.evaluate(() => document.fonts.ready);
    await page.screenshot({ path: join(PICTURES, `${name}-${theme}.png`), animations: "disabled" });
  }
  await showTheme(page, before);
}

/** Only for the picture: the stored theme stays. */
export async function showTheme(page: Page, theme: string | undefined): Promise<void> {
  await page.evaluate((theme) => {
    document.documentElement.dataset.theme = theme;
  }, theme);
}
