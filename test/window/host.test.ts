/*
 * Checks how the program gets on with the system around it: launches, links, signals, slow disks,
 * permissions and stored data. startProgram gives a program with a page to drive, while runProgram
 * serves launches that are judged by their output and exit code. preload makes Node run extra code
 * ahead of the program, by which tests imitate another platform, a slow disk or stray errors.
 * Tests with several launches pass on the first one's folders, for these are what ties a later
 * launch to an earlier one.
 */
import { execFileSync } from "node:child_process";
import { mkdir, readFile, symlink, writeFile } from "node:fs/promises";
import { createServer } from "node:net";
import { delimiter, dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { findBrowser } from "../../main/host/chromium/browser.mjs";
import { runProgram, startProgram } from "../harness/program";
import { makeTemporaryFolder } from "../harness/temporary-folder";

/**
 * The m flag lets the line stand anywhere in the output. The line break at the end belongs to the
 * match, so a poll can't be content with a line that is only half written.
 */
const READY_LINE_RE = /^Quillmarsh is ready: http:\/\/127\.0\.0\.1:\d+\/#key=\S+\n/m;

test("a second launch ends, and the first goes on", async () => {
  const { page, folders } = await startProgram();
  // The same folders make this a second launch of the same program, and not one beside it.
  const second = await runProgram({ folders, args: ["note.md"] });
  expect(await second.ended).toBe(0);
  expect(second.output()).toBe("");
  expect(page.context().pages()).toEqual([page]);
  // The settings come through the program's API, so the answer shows that the first program still
  // works, and not only that its page is there.
  expect(await page.evaluate(async () => (await window.api.settings.read()).version)).toBe(1);
});

test.each([
  ["when nobody wants one", { args: ["--no-window"] }],
  ["when there is no display", { env: { DISPLAY: "", WAYLAND_DISPLAY: "" } }],
  ["when the display can't be opened", { env: { DISPLAY: ":987", WAYLAND_DISPLAY: "" } }],
])("without a window, %s, it says where it is", async (_when, options) => {
  // The case without env runs on every platform, as it needs no display to be taken away.
  if ("env" in options && process.platform !== "linux") return; // others always have a display
  const first = await runProgram(options);
  await expect.poll(first.output, { timeout: 20_000 }).toMatch(READY_LINE_RE);
  const [readyLine] = READY_LINE_RE.exec(first.output()) ?? [];

  const second = await runProgram({ folders: first.folders });
  expect(await second.ended).toBe(0);
  // The second launch repeats the line of the first to the letter, key included, so either output
  // leads to the same program.
  expect(second.output()).toBe(readyLine);
  expect(await first.stop("SIGINT")).toBe(0);
});

/** Puts a link on the page and clicks it. */
async function clickLink(page: Page, href: string, target = ""): Promise<void> {
  await page.evaluate(
    ([href, target]) => {
      const link = document.createElement("a");
      Object.assign(link, { href, target, textContent: href, id: "test-link" });
      // Pinned to the top left corner, out of the page's flow, where the click can reach it.
      link.style.cssText = "position: fixed; inset: 0 auto auto 0";
      document.body.append(link);
    },
    [href, target] as const,
  );
  await page.locator("#test-link").click();
  // Taken away again, so that the next call finds one link of this id and not two.
  await page.evaluate(() => document.getElementById("test-link")?.remove());
}

/** Drops a file beside everything that might take it. */
async function dropFile(page: Page): Promise<void> {
  // The drag comes from outside the page, so it is sent through the browser's own protocol. The
  // file dropped is this test itself.
  const devTools = await page.context().newCDPSession(page);
  const data = { items: [], files: [import.meta.filename], dragOperationsMask: 1 };
  // The order is that of a real drag: it enters, moves over the page, and is let go.
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await devTools.send("Input.dispatchDragEvent", { type, x: 5, y: 5, data });
  }
}

// Elsewhere the links would open in the person's own browser.
test.runIf(process.platform === "linux")(
  "nothing leads the window away, and safe links go to the system",
  async () => {
    const { page, opened } = await startProgram();
    const address = page.url();

    await clickLink(page, "https://example.org/link");
    await clickLink(page, "https://example.org/new-window", "_blank");
    await clickLink(page, "mailto:ann@example.org");
    // This link and the next three must open nothing. None of them is in the list below, and the
    // last would show itself by changing the title.
    await clickLink(page, "file:///etc/passwd");
    await clickLink(page, "another-note.md");
    await clickLink(page, "unheard-of:scheme");
    await clickLink(page, "javascript:document.title='taken'");
    await dropFile(page);
    // The void keeps evaluate from trying to hand the new window back to the test.
    await page.evaluate(() => void window.open("https://example.org/pop-up"));
    await page.evaluate(() => void window.open("https://example.org/alone", "", "noopener"));
    // As "Open link in new tab" does it, in the browser's own menu.
    const browser = await page.context().browser()?.newBrowserCDPSession();
    await browser?.send("Target.createTarget", { url: "https://example.org/menu" });
    await page.evaluate(() => void location.assign("https://example.org/script"));

    // The list is sorted because the calls may arrive in any order. It has to match in full, so an
    // address too many fails as well.
    await expect
      .poll(async () => (await opened()).sort())
      .toEqual([
        "https://example.org/alone",
        "https://example.org/link",
        "https://example.org/menu",
        "https://example.org/new-window",
        "https://example.org/pop-up",
        "https://example.org/script",
        "mailto:ann@example.org",
      ]);
    // A tab may be there for a moment before it is closed, hence the poll.
    await expect.poll(() => page.context().pages().length).toBe(1);
    expect(await page.evaluate(() => [location.href, document.title])).toEqual([
      address,
      "Quillmarsh",
    ]);
  },
);

/** Options with which the program runs `code` before its own. */
async function preload(code: string) {
  const file = join(await makeTemporaryFolder(), "preload.mjs");
  await writeFile(file, code);
  // A file URL has its spaces encoded, which matters because Node splits NODE_OPTIONS at spaces.
  return { env: { NODE_OPTIONS: `--import=${pathToFileURL(file)}` } };
}

test.runIf(process.platform === "linux")(
  "on macOS what the system hands to the window opens in the person's browser, and Option types",
  async () => {
    const folder = await makeTemporaryFolder();
    // The path has the shape of an application on macOS, since the expected call names the folder
    // ending in .app and not the program inside it.
    const app = join(folder, "Google Chrome.app");
    const browser = join(app, "Contents/MacOS/Google Chrome");
    await mkdir(dirname(browser), { recursive: true });
    // A small script stands where the browser would be. With exec the real browser takes over the
    // script's process, and no shell stays between it and the program.
    await writeFile(browser, `#!/bin/sh\nexec "${findBrowser()}" "$@"\n`, { mode: 0o755 });
    const calls = join(folder, "calls");
    // Takes the place of the system's "open" and writes down its arguments. It is found first
    // because its folder leads the PATH below.
    await writeFile(join(folder, "open"), `#!/bin/sh\necho "open $*" >> "${calls}"\n`, {
      mode: 0o755,
    });
    // Set before the program's own code runs, so that every later look at the platform sees macOS.
    const { env } = await preload(
      `Object.defineProperty(process, "platform", { value: "darwin" });`,
    );
    const PATH = [folder, process.env.PATH].join(delimiter);
    const { page } = await startProgram({ env: { ...env, PATH, QUILLMARSH_BROWSER: browser } });

    const devTools = await page.context().browser()?.newBrowserCDPSession();
    // A tab made by the browser itself must go back to that browser as "open -n -a", while the
    // page's own window.open goes to a plain "open".
    await devTools?.send("Target.createTarget", { url: "https://example.org/elsewhere" });
    await page.evaluate(() => void window.open("https://example.org/link"));
    // There is no file until the first call, so a failed read counts as empty. The empty string in
    // the result comes from the line break at the end, and sorting puts it first.
    await expect
      .poll(async () => (await readFile(calls, "utf8").catch(() => "")).split("\n").sort())
      .toEqual([
        "",
        `open -n -a ${app} --args https://example.org/elsewhere`,
        "open https://example.org/link",
      ]);

    // The page judges by navigator.platform and not by Node's, so this has to be set as well,
    // ahead of a reload.
    await page.addInitScript(() => {
      Object.defineProperty(navigator, "platform", { value: "MacIntel" });
    });
    await page.reload();
    await page.evaluate(() => document.body.appendChild(document.createElement("input")).focus());
    await page.keyboard.press("Alt");
    await page.keyboard.type("é"); // a menu bar would take it
    expect(await page.locator("body > input").inputValue()).toBe("é");
  },
);

test("a failure that nobody caught is logged, and the program goes on", async () => {
  // Node announces a listener just before it adds it. The timers put both errors off until the
  // program's handler is in place.
  const program = await startProgram(
    await preload(`process.on("newListener", (event) => {
      if (event !== "uncaughtException") return;
      setTimeout(() => Promise.reject(new Error("a promise")));
      setTimeout(() => { throw new Error("a callback"); });
    });`),
  );
  await expect.poll(program.output).toContain("a promise");
  await expect.poll(program.output).toContain("a callback");
  // The program must still answer the page, and then end in the ordinary way with 0.
  await program.page.getByRole("button", { name: "Switch to light theme" }).click();
  expect(await program.closeWindow()).toBe(0);
});

type Program = Awaited<ReturnType<typeof startProgram>>;

test.each([
  ["the person closes the window", (program: Program) => program.closeWindow()],
  ["Ctrl+C is pressed", (program: Program) => program.stop("SIGINT")],
])("a change is stored on a slow disk when %s right after it", async (_when, end) => {
  // Only the rename to settings.json is slowed, by 2 s, and then done for real. The last call
  // passes the change on to modules that import rename by name, which would otherwise keep the
  // fast one.
  const slowDisk = await preload(`
    import { promises } from "node:fs";
    import { syncBuiltinESMExports } from "node:module";
    const { rename } = promises;
    promises.rename = async (from, to) => {
      if (to.endsWith("settings.json")) await new Promise((resolve) => setTimeout(resolve, 2000));
      return rename(from, to);
    };
    syncBuiltinESMExports();`);
  const program = await startProgram(slowDisk);
  await program.page.getByRole("button", { name: "Switch to light theme" }).click();
  // The click is not followed by any wait. The end of the program therefore has to wait for the
  // slow rename, or the file below would lack the change.
  expect(await end(program)).toBe(0);
  const text = await readFile(join(program.folders.userData, "settings.json"), "utf8");
  expect(JSON.parse(text).theme).toBe("light");
});

test("a change is stored although the back end stands still while the window closes", async () => {
  const program = await startProgram();
  await program.page.getByRole("button", { name: "Switch to light theme" }).click();
  // The order matters: the change is made first, then the back end is held, and the window closes
  // while it can't answer. It goes on 2 s later and must still store the change.
  const goOn = program.hold();
  const closed = program.closeWindow();
  await sleep(2000);
  goOn();
  expect(await closed).toBe(0);
  const text = await readFile(join(program.folders.userData, "settings.json"), "utf8");
  expect(JSON.parse(text).theme).toBe("light");
});

test.skipIf(process.platform === "win32").each(["a note", "another file"])(
  "the program ends though the disk of %s doesn't answer",
  async (what) => {
    // Opening a named pipe to read from it blocks until somebody opens it to write, which makes it
    // a disk that doesn't answer.
    const pipe = join(await makeTemporaryFolder(), "Ruth.md"); // as nobody writes there, it is never read
    execFileSync("mkfifo", [pipe]);
    const isNote = what === "a note";
    // JSON.stringify turns the path into a quoted string that can stand in the code.
    const asking = `import { open } from "node:fs"; open(${JSON.stringify(pipe)}, () => {});`;
    const program = await startProgram(isNote ? {} : await preload(asking));
    // Nothing waits for this read, as it would not end. It only has to be under way when the
    // window closes.
    if (isNote) await program.page.evaluate((path) => void window.api.study.readFile(path), pipe);
    // The result here is null, unlike the 0 with which the other tests see a program end.
    expect(await program.closeWindow()).toBeNull();
  },
);

test("a program that is still closing lets the next one start", async () => {
  const first = await startProgram();
  // Not awaited, so that the next launch meets a program on its way out. It must start by itself
  // then, and not give way as it does to one that goes on running.
  const closed = first.closeWindow();
  const second = await startProgram({ folders: first.folders });
  expect(await closed).toBe(0);
  expect(await second.page.title()).toBe("Quillmarsh");
});

test.skipIf(process.platform === "win32")(
  "the window opens after a crash, though the computer has another name by now",
  async () => {
    const home = await makeTemporaryFolder();
    // The folders are laid out by hand, because the lock has to be there before the first start.
    const folders = { home, userData: join(home, "data"), documents: home };
    await mkdir(join(folders.userData, "window"), { recursive: true });
    // Chromium's lock is a symbolic link whose target names the computer and the process, here
    // "former-name" and 4711. The target needn't exist as a file.
    await symlink("former-name-4711", join(folders.userData, "window/SingletonLock"));
    const { page } = await startProgram({ folders });
    expect(await page.title()).toBe("Quillmarsh");
  },
);

test("local storage survives when another program takes the port", async () => {
  const first = await startProgram();
  const address = new URL(first.page.url());
  // Browsers keep local storage by origin, and the port is a part of that. On another port the
  // page would find nothing unless the program carried the data over.
  await first.page.evaluate(() => localStorage.setItem("quillmarsh:plan", "day 7"));
  await first.closeWindow();

  // Answers every connection on the first program's port, so that the next launch can neither use
  // the port nor mistake the stranger for itself.
  const stranger = createServer((socket) => {
    socket.on("error", () => {});
    socket.end("HTTP/1.1 200 OK\r\n\r\nAnother program");
  });
  await new Promise<void>((resolve) =>
    stranger.listen(Number(address.port), address.hostname, resolve),
  );
  const second = await startProgram({ folders: first.folders });
  expect(new URL(second.page.url()).port).not.toBe(address.port);
  const readPlan = () => localStorage.getItem("quillmarsh:plan");
  expect(await second.page.evaluate(readPlan)).toBe("day 7");
  // A newer value must outlast the reload: "day 7" may be carried over once but must not come back
  // over "day 8".
  await second.page.evaluate(() => localStorage.setItem("quillmarsh:plan", "day 8"));
  await second.page.reload();
  expect(await second.page.evaluate(readPlan)).toBe("day 8");
  await second.closeWindow();
  await new Promise((resolve) => stranger.close(resolve));

  // The first port is free again, yet the program stays with the address of the second launch,
  // where the newest data is.
  const third = await startProgram({ folders: first.folders });
  expect(third.page.url()).toBe(second.page.url());
  expect(await third.page.evaluate(readPlan)).toBe("day 8");
});

test("the page may record and copy, and nothing else", async () => {
  const { page } = await startProgram();
  const states = await page.evaluate(() =>
    Promise.all(
      ["microphone", "camera", "notifications", "geolocation"].map(async (name) => {
        const { state } = await navigator.permissions.query({ name: name as PermissionName });
        return `${name} ${state}`;
      }),
    ),
  );
  expect(states).toEqual([
    "microphone granted",
    "camera granted",
    "notifications denied",
    "geolocation denied",
  ]);

  await page.evaluate(() => {
    // Puts a selected text in place of the whole page, so that a paste would show at once whether
    // it replaces or adds.
    document.body.innerHTML = "<textarea>In the beginning</textarea>";
    document.querySelector("textarea")?.select();
  });
  // Hebrew with vowel points, curly quotes and a line break at the end must all come through the
  // clipboard unchanged.
  await page.evaluate(() => window.api.clipboard.writeText("שְׁמַע “Hear”\n"));
  // End also drops the selection, so the paste below adds to the words and doesn't replace them.
  await page.keyboard.press("End"); // the text is still selected
  await page.keyboard.press("Control+V");
  expect(await page.locator("textarea").inputValue()).toBe("In the beginningשְׁמַע “Hear”\n");
});
