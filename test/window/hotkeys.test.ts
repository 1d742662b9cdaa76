/*
 * Compares the keys that the running program names in its window, menus and palette with a table
 * of checks, then presses each of them and waits for its effect. openRuth brings a program to a
 * fresh study of two linked notes, and tryKeys works through a table there. The checks of one
 * table share one window and run in written order, so an entry may rely on the text, clipboard,
 * tabs or focus that the one before it left. Further tests do the same for verse actions and for a
 * window without a study, change hotkeys in the settings, and see which keys an ordinary browser
 * keeps.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { PROJECT } from "../../scripts/project.mjs";
import { sharedBrowser } from "../harness/browser";
import { chooseInDialog, findDialog } from "../harness/dialogs";
import { endAfterwards } from "../harness/endings";
import {
  findKeys,
  findMenuKeys,
  findPaletteKeys,
  type NamedKey,
  pressNamed,
} from "../harness/hotkeys";
import { runProgram, shareProgram, startProgram } from "../harness/program";
import { makeStudy } from "../harness/study";

interface KeyCheck {
  /** What the program says beside the key, wherever it names it. */
  beside: string[];
  /**
   * Runs just before the key is pressed, for a check that needs more than the state its
   * predecessor left.
   */
  prepare?: () => Promise<unknown>;
  /** Resolves when the key has done what stands beside it. */
  done: () => Promise<unknown>;
}

/** Presses each of the keys, in their order. No other may be named, and none with other words. */
async function tryKeys(page: Page, named: NamedKey[], checks: Record<string, KeyCheck>) {
  // Every wording gets a line of its own: "Ctrl+\" with three wordings gives three strings, each
  // with the keys in front. A command that is named differently in the menu and the palette needs
  // both wordings here.
  const expected = Object.entries(checks).flatMap(([keys, { beside }]) =>
    beside.map((text) => `${keys} ${text}`),
  );
  // Sets make order and repeats irrelevant, so a key may be named in several places with the same
  // words. A missing name fails as surely as an unexpected one, and does so before any key is
  // pressed.
  expect(new Set(named.map((key) => key.join(" ")))).toEqual(new Set(expected));
  // String keys such as these keep the order in which they were written, which the checks depend
  // on.
  for (const [keys, { prepare, done }] of Object.entries(checks)) {
    await prepare?.();
    await pressNamed(page, keys);
    await done();
  }
}

/** The program with the note "Ruth", which links to "Boaz". */
async function openRuth(program: ReturnType<typeof startProgram> = shareProgram()) {
  const { page, folders } = await program;
  const study = await makeStudy(folders.documents, {
    notes: { "Ruth.md": "She met [[Boaz]].", "Boaz.md": "A kinsman" },
  });
  // With no study open, Ctrl+O asks for a folder. Once one is open, the same key opens the quick
  // switcher, as the table below expects.
  await pressNamed(page, "Ctrl+O");
  await chooseInDialog(page, study);
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByRole("button", { name: "Ruth", exact: true }).click();
  const text = page.getByRole("textbox", { name: "Note text" });
  // The tab may be there before its text is, so callers get the page only when the note can be
  // read in it.
  await text.getByText("She met").waitFor();
  return { page, text, read: () => readFile(join(study, "Ruth.md"), "utf8") };
}

test("each key that the window names does what stands beside it", async () => {
  const { page, text, read } = await openRuth(startProgram()); // it changes the window itself
  const { keyboard } = page;
  const press = (keys: string) => pressNamed(page, keys);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  // Asks for the selected tab, so waiting for it means waiting until that note or view is in
  // front, not merely open.
  const tab = (name: string | RegExp) => page.getByRole("tab", { name, selected: true });
  const newNote = tab(/, \d{4}$/); // named for today
  const expectFile = (words: string) => expect.poll(read).toBe(words);
  const expectZoom = (zoom: number) =>
    expect.poll(() => page.evaluate(() => devicePixelRatio)).toBeCloseTo(zoom);
  // A page can't read the state of its own window, so this asks the browser through its DevTools
  // protocol.
  const devTools = await page.context().newCDPSession(page);
  const readWindowState = async () =>
    (await devTools.send("Browser.getWindowForTarget")).bounds.windowState;

  // The order matters. Ctrl+] needs the step back made by Ctrl+[, Ctrl+Z needs the text put in
  // after Ctrl+A, and Ctrl+W closes the note made by Ctrl+N. An entry that is moved or added in
  // between must leave the text and the focus as the next one expects them.
  const checks: Record<string, KeyCheck> = {
    "Ctrl+[": {
      beside: ["Back"],
      // Following the link makes the history that Back and then Forward go through.
      async prepare() {
        await text.getByText("Boaz").click();
        await tab("Boaz").waitFor();
      },
      done: () => tab("Ruth").waitFor(),
    },
    "Ctrl+]": { beside: ["Forward"], done: () => tab("Boaz").waitFor() },
    "Ctrl+O": {
      beside: ["Open quick switcher"],
      // Besides finding the note, the click at the end puts the focus into its text, where the
      // editing keys that follow have to arrive.
      async done() {
        await keyboard.type("ruth");
        await keyboard.press("Enter");
        await text.getByText("She met").click();
      },
    },
    "Ctrl+A": {
      beside: ["Select All"],
      // The inserted word replaces the whole note only if everything was selected. Otherwise some
      // of "She met [[Boaz]]." would remain.
      async done() {
        await keyboard.insertText("Amen");
        await expectFile("Amen");
      },
    },
    "Ctrl+Z": { beside: ["Undo"], done: () => expectFile("She met [[Boaz]].") },
    "Ctrl+Shift+Z": { beside: ["Redo"], done: () => expectFile("Amen") },
    "Ctrl+X": { beside: ["Cut"], prepare: () => press("Ctrl+A"), done: () => expectFile("") },
    "Ctrl+V": { beside: ["Paste"], done: () => expectFile("Amen") },
    "Ctrl+C": {
      beside: ["Copy"],
      // The clipboard still holds "Amen" from the cut. Adding "!" first makes the copy differ from
      // it, so the result "Amen!Amen!" proves that Ctrl+C replaced the clipboard. Pasting the old
      // content would give "Amen!Amen".
      async prepare() {
        await keyboard.insertText("!");
        await press("Ctrl+A");
      },
      async done() {
        // Drops the selection and leaves the caret at its end, so that the paste adds to the text
        // instead of replacing it.
        await keyboard.press("ArrowRight");
        await press("Ctrl+V");
        await expectFile("Amen!Amen!");
      },
    },
    "Ctrl+S": {
      beside: ["Save"],
      async prepare() {
        await page.evaluate(() => {
          const { setTimeout } = window;
          window.setTimeout = (() => 0) as unknown as typeof setTimeout; // nothing saves by itself
          // The first key to be released brings the real timer back. insertText below sends no key
          // events, so the timer is still disabled when the "!" changes the note, and the write
          // can be put down to Ctrl+S.
          window.addEventListener("keyup", () => Object.assign(window, { setTimeout }));
        });
        await keyboard.insertText("!");
      },
      done: () => expectFile("Amen!Amen!!"),
    },
    "Ctrl+F": {
      beside: ["Find"],
      async done() {
        await keyboard.type("men");
        await expect.poll(() => page.getByLabel("Find", { exact: true }).inputValue()).toBe("men");
        // Closes the search, as other checks close their dialogs, so that the next key isn't
        // pressed inside it.
        await keyboard.press("Escape");
      },
    },
    "Ctrl+Shift+H": {
      beside: ["Replace"],
      done: () => page.getByRole("textbox", { name: "Replace" }).waitFor(),
    },
    "Ctrl+E": {
      beside: ["Live · Press Ctrl+E to switch view"],
      done: () => page.getByText("Reading · Press").waitFor(),
    },
    "Ctrl+,": {
      beside: ["Open settings"],
      async done() {
        await page.getByRole("dialog", { name: "Settings" }).waitFor();
        await keyboard.press("Escape");
      },
    },
    "Ctrl+Shift+L": {
      beside: ["Browse Library…", "Browse resource library…"],
      async done() {
        await page.getByRole("dialog", { name: "Resource Library" }).waitFor();
        await keyboard.press("Escape");
      },
    },
    "Ctrl+N": {
      beside: ["Create new note", "New Note", "New note"],
      done: () => newNote.waitFor(),
    },
    "Ctrl+Shift+N": {
      beside: ["Insert template…"],
      async done() {
        await page.getByRole("dialog", { name: "New note from template" }).waitFor();
        await keyboard.press("Escape");
      },
    },
    "Ctrl+W": {
      beside: ["Close Tab"],
      done: () => newNote.waitFor({ state: "detached" }),
    },
    "Ctrl+\\": {
      beside: ["Hide sidebar", "Toggle Left Sidebar", "Toggle left sidebar"],
      done: () => button("Show sidebar").waitFor(),
    },
    "Ctrl+Shift+\\": {
      beside: ["Show right sidebar", "Toggle Right Sidebar", "Toggle right sidebar"],
      done: () => button("Hide right sidebar").waitFor(),
    },
    "Ctrl+Shift+B": {
      beside: ["Open Bible", "Open Bible (continue reading)"],
      done: () => tab("Genesis 1").waitFor(),
    },
    "Ctrl+Shift+G": {
      beside: ["Open Graph View", "Open graph view"],
      done: () => tab("Graph").waitFor(),
    },
    "Ctrl++": { beside: ["Zoom In"], done: () => expectZoom(1.1) },
    "Ctrl+0": { beside: ["Actual Size"], done: () => expectZoom(1) },
    "Ctrl+-": { beside: ["Zoom Out"], done: () => expectZoom(0.9) },
    F11: {
      beside: ["Toggle Full Screen"],
      done: () => expect.poll(readWindowState).toBe("fullscreen"),
    },
  };
  // All names are gathered before the first key is pressed, since some wordings follow the state:
  // with the left sidebar open and the right one closed, the buttons say "Hide sidebar" and "Show
  // right sidebar".
  const named = [
    ...(await findKeys(page.locator("body"))),
    ...(await findMenuKeys(page)),
    ...(await findPaletteKeys(page)), // opens by the one key that only the docs name
  ];
  await tryKeys(page, named, checks);

  const table = await readFile(join(PROJECT, "docs/keys.md"), "utf8");
  // Matches Ctrl, perhaps Shift, and one more character that is neither a space nor a comma. So
  // "Ctrl+Shift+N" is found whole, while "Ctrl+," is passed over.
  const told = Array.from(table.matchAll(/\bCtrl\+(Shift\+)?[^\s,]/g), ([keys]) => keys);
  // The one opened the palette above, the other is tried with the guide, which names it, too.
  expect(new Set(told.filter((keys) => !checks[keys]))).toEqual(new Set(["Ctrl+P", "Ctrl+M"]));
});

test("a changed key goes before all others, and its command is named with it", async () => {
  const { page, text, read } = await openRuth(startProgram());
  const dialog = page.getByRole("dialog", { name: "Settings" });
  // Presses the button whose name starts with the command and a colon, whatever key stands after
  // it, then the new key while the settings wait for one.
  const capture = async (command: string, keys: string) => {
    await dialog.getByRole("button", { name: new RegExp(`^${command}: `) }).click();
    await page.keyboard.press(keys);
  };
  await pressNamed(page, "Ctrl+,");
  await dialog.getByRole("button", { name: "Hotkeys", exact: true }).click();
  await capture("Quick switcher", "Control+b"); // which makes words bold
  await capture("Toggle left sidebar", "n");
  // Leaves the command without any key. Ctrl+N is pressed below to see that it no longer makes a
  // note.
  await dialog.getByRole("button", { name: "Clear hotkey: New note" }).click();
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "detached" });

  await text.click();
  await page.keyboard.press("Control+End");
  // A hotkey that is a bare letter must not keep that letter from being written: here it goes into
  // the note, and further down, with the focus on a tab, it hides the sidebar.
  await page.keyboard.type("n");
  await pressNamed(page, "Ctrl+N");
  await page.keyboard.press("Control+b");
  await page.getByRole("dialog", { name: "Go to file…" }).waitFor();
  await page.keyboard.press("Control+b"); // the dialog has it now
  await page.keyboard.press("Escape");
  // One comparison covers several things: the "n" was written, and neither press of Ctrl+B left
  // the asterisks of bold text. The single tab then shows that Ctrl+N did nothing.
  await expect.poll(read).toBe("She met [[Boaz]].n");
  expect(await page.getByRole("tab").count()).toBe(1);

  await page.getByRole("tab", { name: "Ruth" }).focus();
  await page.keyboard.press("n");
  await page.getByRole("button", { name: "Show sidebar" }).waitFor();
  const named = [...(await findMenuKeys(page)), ...(await findPaletteKeys(page))];
  expect(named).toContainEqual(["Ctrl+B", "Open quick switcher"]);
  expect(named).toContainEqual(["N", "Toggle Left Sidebar"]);
  expect(named.map(([keys]) => keys)).not.toContain("Ctrl+N");
});

test("so do those beside selected verses", async () => {
  const { page, text, read } = await openRuth();
  await page.setViewportSize({ width: 1920, height: 820 }); // in a narrow pane no keys are named
  await text.click();
  await page.keyboard.press("Control+End");
  await page.keyboard.press("Control+p");
  await page.keyboard.type("side-by-side");
  await page.keyboard.press("Enter");
  // Clicks the last span of the verse, which selects it and brings up the toolbar whose keys are
  // tried.
  const select = (verse: number) =>
    page.locator(`[data-verse="${verse}"] > div > span:last-child`).click();
  await select(3);
  await tryKeys(page, await findKeys(page.getByRole("toolbar", { name: "Actions for" })), {
    "Ctrl+C": {
      beside: ["Copy"],
      async done() {
        await text.click();
        await pressNamed(page, "Ctrl+V");
        await expect.poll(read).toContain("Let there be light");
      },
    },
    I: {
      beside: ["Insert into Ruth"],
      // Another verse than the one pasted before, so that "the first day" can't already be in the
      // note.
      prepare: () => select(5),
      done: () => expect.poll(read).toContain("the first day"),
    },
    N: {
      beside: ["Write a thought"],
      prepare: () => select(8),
      done: () => page.getByRole("dialog", { name: "Add verse to topic" }).waitFor(),
    },
  });
});

test("so do those of a window without a study", async () => {
  const { page } = await openRuth();
  await page.keyboard.press("Control+p");
  await page.keyboard.type("close study");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  const studies = page.getByRole("region", { name: "Studies" });
  // The drawer stays in the document when it is closed, so its absence can't be waited for. It
  // counts as closed once it or an element around it is inert.
  const isClosed = () => studies.evaluate((drawer) => drawer.closest("[inert]") !== null);
  await tryKeys(page, await findKeys(studies), {
    Esc: { beside: ["Close"], done: () => expect.poll(isClosed).toBe(true) },
  });
  expect(await findMenuKeys(page)).toContainEqual(["Ctrl+O", "Open Folder…"]);
  await pressNamed(page, "Ctrl+O");
  await findDialog(page);
});

test("any other browser gets no key whose command must wait, but for its search", async () => {
  const { output } = await runProgram({ args: ["--no-window"] });
  await expect.poll(output, { timeout: 20_000 }).toContain("is ready");
  const page = await (await sharedBrowser()).newPage();
  endAfterwards(() => page.close());
  await page.goto(/http:\S+/.exec(output())?.[0] ?? "");
  await page.getByRole("navigation", { name: "Start" }).waitFor();
  // Events reach the window last, so handlers further in have already decided whether to prevent
  // the browser's own action. The title carries the answer out, for example "s is taken".
  await page.evaluate(() =>
    addEventListener("keydown", ({ key, defaultPrevented }) => {
      document.title = `${key} is ${defaultPrevented ? "taken" : "left"}`;
    }),
  );
  for (const result of ["s is taken", "p is taken", "e is taken", "f is left"]) {
    // The first letter of the expected title is also the key to press. Control itself changes the
    // title first, hence the polling.
    await page.keyboard.press(`Control+${result[0]}`);
    await expect.poll(() => page.title()).toBe(result);
  }
});
