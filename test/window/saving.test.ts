/*
 * Checks that what is typed into a note reaches its file, and that nothing is lost when something
 * gets in the way: code that fails to load, another writer, an unwritable or deleted file, a
 * rename, a closing window or a moved study. The tests type into real editors, often in two panes,
 * and compare the editors with the disk. Where timing matters, `hold` keeps the program's work
 * waiting until the function it returned is called. The last two tests run without a window, in
 * browser tabs.
 */
import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import { extname, join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { sharedBrowser } from "../harness/browser";
import { endAfterwards } from "../harness/endings";
import { finishTour, runProgram, shareProgram, startProgram } from "../harness/program";
import { makeStudy, pickStudy } from "../harness/study";
import { openInTwoPanes } from "../harness/two-panes";

/**
 * By default `expect.poll` gives up after one second, which is short for a save that comes by way
 * of waiting and merging.
 */
const PATIENTLY = { timeout: 15_000 };

/** The program with a note in two panes. */
async function openRuth(text: string) {
  const program = await shareProgram();
  // Puts the fields of the program and of the two panes into one object, so a test can pick from
  // both.
  return { ...program, ...(await openInTwoPanes(program.page, program.folders.documents, text)) };
}

async function typeAtEnd(page: Page, editor: Locator, text: string) {
  // The click gives the editor the focus, and Control+End then makes it irrelevant where the click
  // fell.
  await editor.click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type(text);
}

/** How an editor reads. */
const textOf = async (editor: Locator) =>
  (await editor.locator(".cm-line").allTextContents()).join("\n");

test("one can write though the editor's code could not be fetched twice, and reload after an update", async () => {
  const { page, folders } = await shareProgram();
  const study = await makeStudy(folders.documents, {
    notes: { "Ruth.md": "" },
    panes: [["Ruth.md"]],
  });
  let requests = 0; // each try makes two
  // The count goes up before it is compared, so requests 1 to 4 fail and the fifth goes through.
  // At two requests a try, two tries fail and the third succeeds.
  await page.route("**/EditorPane-*.js", (route) =>
    ++requests > 4 ? route.continue() : route.abort(),
  );
  await pickStudy(page, study);
  const message = page.getByText("can't be loaded");
  await message.waitFor();
  // Nothing is pressed to try again: the click simply waits until the editor is there.
  await page.locator(".cm-content").click();
  await page.keyboard.type("Now it came to pass");
  await expect.poll(() => readFile(join(study, "Ruth.md"), "utf8")).toBe("Now it came to pass");
  expect(await message.count()).toBe(0);

  // One part is missing and the start page reads differently, which together must be taken for an
  // update. The second pattern matches only an address that ends right after the port and a slash.
  await page.route("**/AtlasTab-*.js", (route) => route.fulfill({ status: 404 }));
  await page.route(/:\d+\/$/, (route) => route.fulfill({ body: "another page" }));
  await page.getByRole("button", { name: "Atlas" }).click();
  await page.getByText("Quillmarsh has been updated").waitFor();
  // With the routes still in place, the reload would get "another page".
  await page.unrouteAll();
  await page.getByRole("button", { name: "Reload" }).click();
  await page.getByRole("button", { name: "Open an existing folder" }).waitFor();
});

test("two panes and another program write in one note", async () => {
  const { page, note, left, right, readNote, hold } = await openRuth("one\n\ntwo\n\nthree");
  const goOn = hold(); // or half of the word may be saved before the other program writes
  await typeAtEnd(page, left, " and");
  await writeFile(note, "one\n\nTWO\n\nthree");
  goOn();
  // The right pane adds to "three and", so it must already have what was typed in the left one.
  await typeAtEnd(page, right, " four");
  // The merge takes "TWO" from the other program and the end of the third line from the panes. Had
  // either side simply won, one of the two changes would be gone.
  await expect.poll(readNote, PATIENTLY).toBe("one\n\nTWO\n\nthree and four");
  await expect.poll(() => textOf(left), PATIENTLY).toBe("one\n\nTWO\n\nthree and four");
  expect(await textOf(right)).toBe(await textOf(left));
});

test("a note that can't be written stays open, says why, and is written when it can be", async () => {
  const { page, note, left, readNote } = await openRuth("one");
  await rm(note);
  await mkdir(note); // nothing can be written there
  await typeAtEnd(page, left, " two");
  const reason = page.getByText("EISDIR").first();
  await reason.waitFor();
  // Neither closing the tab nor closing the study may drop words that are not on disk, so the
  // editor must still be there afterwards.
  await page.getByRole("button", { name: "Close Ruth" }).first().click();
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByTitle("Close this study").click();
  expect(await textOf(left)).toBe("one two");

  // The path is a file again, with the old text. The program must then write the waiting words
  // without being asked.
  await rm(note, { recursive: true });
  await writeFile(note, "one");
  await expect.poll(readNote, PATIENTLY).toBe("one two");
  await reason.waitFor({ state: "detached" });
});

test("a note whose file another program deletes is only made anew when asked", async () => {
  const { page, note, left, readNote } = await openRuth("one");
  await rm(note);
  await page.getByText("file has gone").first().waitFor();
  await typeAtEnd(page, left, " two");
  await page.waitForTimeout(1000); // longer than a note waits to be saved
  // `null` means that there is no file: typing alone must not make it anew.
  expect(await readNote()).toBeNull();
  await page.getByRole("button", { name: "Save it again" }).first().click();
  await expect.poll(readNote, PATIENTLY).toBe("one two");
  await page.getByText("file has gone").first().waitFor({ state: "detached" });
});

test("a rename by the title keeps the editor, and nothing typed meanwhile is lost", async () => {
  const { page, study, left } = await openRuth("one");
  await typeAtEnd(page, left, " two");
  const title = page.getByRole("textbox", { name: "Note title" }).first();
  await title.fill("Naomi");
  await title.press("Enter");
  // There is no click in between, so Enter in the title must have led the focus back to the text.
  await page.keyboard.type(" three four");
  // The list is compared as a whole, so a `Ruth.md` left beside the new file would fail it.
  await expect.poll(() => readdir(study), PATIENTLY).toEqual([".quillmarsh", "Naomi.md"]);
  await expect
    .poll(() => readFile(join(study, "Naomi.md"), "utf8"), PATIENTLY)
    .toContain("three four");
  // Where the words were put is left open. It only matters that the editor and the file agree.
  expect(await textOf(left)).toBe(await readFile(join(study, "Naomi.md"), "utf8"));
});

test("one can type another name while the last one is still on its way", async () => {
  const { page, study, hold } = await openRuth("one");
  const title = page.getByRole("textbox", { name: "Note title" }).first();
  const goOn = hold();
  await title.fill("Namoi");
  await title.press("Enter");
  // Half a name stands in the field when the first rename comes through. That rename must neither
  // overwrite it nor take the focus, or "mi" could not complete it to "Naomi".
  await title.fill("Nao");
  goOn();
  await page.getByRole("tab", { name: "Namoi" }).first().waitFor();
  await page.keyboard.type("mi\n");
  await expect.poll(() => readdir(study), PATIENTLY).toEqual([".quillmarsh", "Naomi.md"]);
});

test("a window that closes right after a key has said its last words, the last of two titles among them", async () => {
  const { page, study, left, hold, closeWindow } = await openRuth(
    `${"a long note ".repeat(20_000)}\n`,
  );
  // The note is one line of 240,000 characters and an empty one, so the new words come right after
  // a line break, as the check at the end expects.
  await typeAtEnd(page, left, "the end");
  const title = page.getByRole("textbox", { name: "Note title" }).first();
  const goOn = hold();
  await title.fill("Namoi");
  await title.press("Enter");
  // This title is not confirmed with Enter, and the first rename is still held. Closing must carry
  // out both, one after the other.
  await title.fill("Naomi");
  setTimeout(goOn, 500); // while the window closes
  expect(await closeWindow()).toBe(0);
  expect((await readFile(join(study, "Naomi.md"), "utf8")).endsWith("\nthe end")).toBe(true);
  expect(await readdir(study)).not.toContain("Ruth.md");
  // The saved layout has to follow the rename, or it would point to a file that is no longer
  // there.
  const layout = JSON.parse(await readFile(join(study, ".quillmarsh/workspace.json"), "utf8"));
  expect(JSON.stringify(layout)).toContain("Naomi.md");
  expect(JSON.stringify(layout)).not.toContain("Ruth.md");
});

test("last words whose study has moved are offered in the study that is opened next", async () => {
  const { folders, page, study, left, closeWindow } = await openRuth("one");
  await typeAtEnd(page, left, " two");
  // From here on the note's old path leads nowhere, so its last words can't be saved in their
  // place.
  await rename(study, `${study} of 2026`);
  page.on("dialog", (dialog) => dialog.accept()); // it asks when it misses the file in time
  expect(await closeWindow()).toBe(0);

  // The second start gets the same folders, so it can find what the first one kept.
  const next = await startProgram({ folders });
  const otherStudy = join(folders.documents, "Other");
  await mkdir(otherStudy);
  await pickStudy(next.page, otherStudy);
  await next.page.getByText("“Ruth” couldn’t be saved").waitFor();
  await next.page.getByRole("button", { name: "Save as new note" }).click();
  const newNote = next.page.locator(".cm-content");
  await newNote.waitFor();
  expect(await textOf(newNote)).toBe("one two");
  expect(await readFile(join(otherStudy, "Ruth.md"), "utf8")).toBe("one two");
});

/** Starts the program without a window. A browser tab opens at `address`. */
async function runInBrowser() {
  const program = await runProgram({ args: ["--no-window"] });
  await expect.poll(program.output, { timeout: 20_000 }).toContain("is ready");
  // Takes the address from the program's own output, up to the next white space. This works only
  // after the wait above.
  const address = /http:\S+/.exec(program.output())?.[0] ?? "";
  const openTab = async () => {
    // `newPage` on a browser gives each tab its own context. They share no storage, so the tour
    // has to be finished in each.
    const tab = await (await sharedBrowser()).newPage();
    endAfterwards(() => tab.close());
    await tab.goto(address);
    await finishTour(tab);
    return tab;
  };
  return { ...program, address, openTab };
}

test("two browser tabs show the same note", async () => {
  const { folders, openTab } = await runInBrowser();
  const first = await openTab();
  const { study, left } = await openInTwoPanes(first, folders.documents, "one");
  const second = await openTab();
  await pickStudy(second, study);
  const shown = second.locator(".cm-content").first();
  await expect.poll(() => textOf(shown), PATIENTLY).toBe("one");

  await first.bringToFront(); // a browser gives hidden tabs next to no time
  await typeAtEnd(first, left, " two");
  await second.bringToFront();
  await expect.poll(() => textOf(shown), PATIENTLY).toBe("one two");

  // Renamed in one, it goes on in the other, with what is being typed there.
  await typeAtEnd(second, shown, " three");
  await first.bringToFront();
  const title = first.getByRole("textbox", { name: "Note title" }).first();
  await title.fill("Naomi");
  await title.press("Enter");
  await second.bringToFront();
  await second.getByRole("tab", { name: "Naomi" }).first().waitFor();
  await typeAtEnd(second, shown, " four");
  // A missing file reads as `null`, so a poll can go on until the rename is done.
  const readNote = (name: string) => readFile(join(study, name), "utf8").catch(() => null);
  // The text has the words of both tabs from before and after the rename, so the second tab wrote
  // on in the renamed file.
  await expect.poll(() => readNote("Naomi.md"), PATIENTLY).toBe("one two three four");
  expect(await readNote("Ruth.md")).toBeNull();
});

test("a tab tells nothing to whoever takes the port when the program has ended", async () => {
  const { address, folders, openTab, stop } = await runInBrowser();
  const tab = await openTab();
  const text = `one\n\n${"more\n\n".repeat(200)}![[Barley.pdf]]`;
  const { left } = await openInTwoPanes(tab, folders.documents, text);
  // The program ends but the tab stays open, and goes on asking at the same address.
  await stop("SIGINT");

  const asked: string[] = [];
  // Gives a script that sets a style property on the parent's body. In the page itself `parent` is
  // the page, and in a frame it is the page around it, so one line serves both cases.
  const leaveMark = (name: string) => `parent.document.body.style.setProperty("${name}", "left")`;
  const answers: Record<string, [type: string, body: string]> = {
    ".js": ["text/javascript", leaveMark("--script")],
    ".css": ["text/css", "body { --style: left }"],
    ".pdf": ["text/html", `<script>${leaveMark("--frame")}</script>`],
  };
  const stranger = createServer(({ url = "" }, response) => {
    asked.push(url);
    // Answers by the ending of the path, so `/a/b.js` gets the script. Any other path gets plain
    // text.
    const [type, body] = answers[extname(url)] ?? ["text/plain", "a guess"];
    response.writeHead(200, { "Content-Type": type }).end(body);
  });
  // An attempt at a WebSocket comes as an upgrade and not as a request, so it is noted here and
  // then cut off.
  stranger.on("upgrade", ({ url = "" }, socket) => {
    asked.push(url);
    socket.destroy();
  });
  stranger.listen(Number(new URL(address).port), "127.0.0.1");
  endAfterwards(() => stranger.close());
  const isAsked = (address: RegExp) => () => asked.some((url) => address.test(url));
  // A second request for proof shows that the tab keeps asking after the first answer was no use
  // to it.
  const isAskedTwice = () => asked.filter((url) => url.startsWith("/proof/")).length > 1;
  await expect.poll(isAskedTwice, PATIENTLY).toBe(true);

  // What the page loads late is still asked for: parts of the program, typefaces, embedded files.
  await tab.keyboard.press("Control+,");
  // These waits show that the files really were asked for. Without them, an absence of marks would
  // prove nothing.
  await expect.poll(isAsked(/SettingsModal.*js$/), PATIENTLY).toBe(true);
  await expect.poll(isAsked(/SettingsModal.*css$/), PATIENTLY).toBe(true);
  await left.click();
  await tab.keyboard.press("Control+End");
  await expect.poll(isAsked(/Barley/), PATIENTLY).toBe(true);
  // Gives an answer time to take effect before its marks are looked for.
  await tab.waitForTimeout(1000);
  const findMarks = () => {
    const style = getComputedStyle(document.body);
    return ["--script", "--style", "--frame"].filter((name) => style.getPropertyValue(name));
  };
  expect(await tab.evaluate(findMarks)).toEqual([]);
  // Only these three kinds of path may be asked for. Any other, a WebSocket's included, would be
  // listed here.
  expect(asked.filter((url) => !/^\/(proof|assets|qmasset)\//.test(url))).toEqual([]);
});
