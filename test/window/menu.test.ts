/*
 * Drives the menu bar by mouse and keyboard and checks its effect on the page: editing, zoom,
 * commands, closing, and which keys of the browser stay without effect. Most tests put a text
 * field on the page and read it back, since a key that goes astray shows up there as a letter too
 * many or too few. The menu opens in a frame of its own, so focus has to return to the page before
 * typing goes on. The tests that end the program or look at it in another browser start their own
 * instead of the shared one.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { sharedBrowser } from "../harness/browser";
import { findDialog } from "../harness/dialogs";
import { endAfterwards } from "../harness/endings";
import { chooseInMenu, openMenu } from "../harness/menu-bar";
import { runProgram, shareProgram, startProgram } from "../harness/program";

/** Puts a field with the focus on the page, and hands back the way to read it. */
async function addField(page: Page, text: string) {
  await page.evaluate((text) => {
    const field = document.createElement("textarea");
    field.value = text;
    field.style.cssText = "position: fixed; inset: 50% auto auto 0; z-index: 1";
    document.body.append(field);
    field.focus();
  }, text);
  return () => page.locator("textarea").inputValue();
}

test("edits and zooms, by mouse and by keys", async () => {
  const { page } = await shareProgram();
  const read = await addField(page, "Hear");
  await chooseInMenu(page, "Edit", "Select All");
  await chooseInMenu(page, "Edit", "Copy");
  // Also drops the selection, so that the paste adds to "Hear" and doesn't replace it.
  await page.keyboard.press("End"); // the field has its focus back
  await chooseInMenu(page, "Edit", "Paste");
  await expect.poll(read).toBe("HearHear");
  await chooseInMenu(page, "Edit", "Undo");
  await expect.poll(read).toBe("Hear");

  // Without a pause: nothing of it may end up in the field.
  for (const key of ["Alt", "e", "p"]) await page.keyboard.press(key);
  await expect.poll(read).toBe("HearHear");

  // The zoom of the browser changes the device pixel ratio, which is 1 here at actual size.
  const readZoom = () => page.evaluate(() => devicePixelRatio);
  await chooseInMenu(page, "View", "Zoom In");
  await expect.poll(readZoom).toBeGreaterThan(1);
  await chooseInMenu(page, "View", "Actual Size");
  await expect.poll(readZoom).toBe(1);

  await openMenu(page, "File");
  await page.mouse.click(600, 600);
  // Typing has to wait until the frame of the menu is gone, or the "!" could end up in the menu.
  await expect.poll(() => page.frame("quillmarsh-overlay")).toBeNull();
  await page.keyboard.type("!");
  expect(await read()).toBe("HearHear!");
});

test("stays away when Alt has moved the window", async () => {
  const { page } = await shareProgram();
  const read = await addField(page, "");
  const devTools = await page.context().newCDPSession(page);
  await page.keyboard.down("Alt");
  const { windowId } = await devTools.send("Browser.getWindowForTarget");
  await devTools.send("Browser.setWindowBounds", { windowId, bounds: { left: 200, top: 100 } });
  // Alt must still be down while the window moves, so its release waits until the page sees the
  // new position.
  await page.waitForFunction(() => screenX === 200);
  await page.keyboard.up("Alt");
  await page.keyboard.type("Hear"); // the menu bar would take these
  expect(await read()).toBe("Hear");
});

test("leaves the browser's own menu only where there is something to write or copy", async () => {
  const { page } = await shareProgram();
  await addField(page, "Hear");
  const showsMenu = (selector: string) =>
    page.evaluate((selector) => {
      const event = new MouseEvent("contextmenu", { bubbles: true, cancelable: true });
      // Dispatching gives false when a listener prevented the default, so true means that the
      // browser's own menu would open. The event must be cancelable for this to work.
      return document.querySelector(selector)?.dispatchEvent(event);
    }, selector);
  expect([await showsMenu("textarea"), await showsMenu("#root")]).toEqual([true, false]);
});

test("asks the page for commands, and offers those that it has named", async () => {
  const { page } = await shareProgram();
  const heard: string[] = [];
  await page.getByRole("navigation", { name: "Start" }).waitFor(); // the page has told its own
  await page.exposeFunction("hear", (id: string) => heard.push(id));
  await page.evaluate(() => {
    window.api.menu.onCommand((id) => (window as unknown as { hear(id: string): void }).hear(id));
    // One command is named and no other, so Installed Resources can be chosen while Browse Library
    // stays disabled. Set earlier, this list could have been replaced by the page's own.
    window.api.menu.setCommands(() => [["library:open-installed"], {}]);
  });
  await chooseInMenu(page, "Library", "Installed Resources");
  await expect.poll(() => heard).toEqual(["library:open-installed"]);

  const frame = await openMenu(page, "Library");
  const browse = frame.getByRole("menuitem", { name: "Browse Library…" });
  expect(await browse.getAttribute("aria-disabled")).toBe("true");
});

test("closes the window like its own button, last writes included", async () => {
  const program = await startProgram();
  // The theme is changed just before closing, so its write may still be pending when the menu ends
  // the program. Settings are read after the exit.
  await program.page.getByRole("button", { name: "Switch to light theme" }).click();
  await openMenu(program.page, "Window");
  await program.page.keyboard.press("c");
  expect(await program.ended).toBe(0);
  const text = await readFile(join(program.folders.userData, "settings.json"), "utf8");
  expect(JSON.parse(text).theme).toBe("light");
});

/**
 * These are bits that can be joined: Ctrl and Shift together give 10.
 */
const [CTRL, SHIFT] = [2, 8];

/** Keys that open windows, reload the page or close it, as Chromium knows them. */
const BROWSER_KEYS: [key: string, code: string, keyCode: number, modifiers: number][] = [
  ...Array.from("ntuhjrw", (letter): [string, string, number, number] => {
    // For letters the key code equals the character code of the capital: "n" becomes "N", KeyN and
    // 78.
    const capital = letter.toUpperCase();
    return [letter, `Key${capital}`, capital.charCodeAt(0), CTRL];
  }),
  ["N", "KeyN", 78, CTRL | SHIFT],
  ["'", "KeyW", 87, CTRL], // on a Hebrew keyboard
  ["F1", "F1", 112, 0],
  ["F5", "F5", 116, 0],
  ["F4", "F4", 115, CTRL],
  ["o", "KeyO", 79, CTRL],
];

test("no key of the browser's opens a window, reloads the page or closes it", async () => {
  const { page } = await shareProgram();
  const devTools = await page.context().newCDPSession(page);
  // Run three times: on the bare page, with the folder dialog open, and with a field that holds
  // its keys back.
  const pressAll = async () => {
    for (const [key, code, keyCode, modifiers] of BROWSER_KEYS) {
      // Only with a native code does the press reach the browser's own commands.
      const codes = { windowsVirtualKeyCode: keyCode, nativeVirtualKeyCode: keyCode };
      for (const type of ["rawKeyDown", "keyUp"] as const) {
        await devTools.send("Input.dispatchKeyEvent", { type, key, code, modifiers, ...codes });
      }
    }
  };
  await page.evaluate(() => {
    document.title = "Still the same page";
  });
  await pressAll();
  await findDialog(page); // the last key asks for a folder
  await pressAll();
  await page.keyboard.press("Escape");
  await addField(page, "");
  // A field may keep its keys from the rest of the page.
  await page.evaluate(() => {
    document.activeElement?.addEventListener("keydown", (event) => event.stopPropagation());
  });
  await pressAll();

  await page.waitForTimeout(1000); // a window needs a moment to open
  // A reload would have brought back the page's own title.
  expect(await page.title()).toBe("Still the same page");
  expect(page.context().pages()).toEqual([page]);
});

test("in any other browser the menu offers what needs no window of the program", async () => {
  // Without a window the program prints its address, and the page is opened from that in the
  // tests' shared browser. Only the page is closed afterwards, as the browser belongs to other
  // tests too.
  const { output } = await runProgram({ args: ["--no-window"] });
  await expect.poll(output, { timeout: 20_000 }).toContain("is ready");
  const page = await (await sharedBrowser()).newPage();
  endAfterwards(() => page.close());
  await page.goto(/http:\S+/.exec(output())?.[0] ?? "");
  await page.getByRole("navigation", { name: "Start" }).waitFor(); // the page has told its own
  await page.evaluate(() => window.api.menu.setCommands(() => [["vault:save"], {}]));

  const frame = await openMenu(page, "File");
  const isDisabled = (name: string) =>
    frame.getByRole("menuitem", { name }).getAttribute("aria-disabled");
  // Save was named by the page and works in any browser; Quit isn't offered there.
  expect([await isDisabled("Save"), await isDisabled("Quit")]).toEqual(["false", "true"]);
});
