/*
 * Starts the page server inside the test's own process, and lets pages of the built window talk to
 * it from a real browser. The handlers are small ones that echo a path or note in the array
 * written what has reached them, so a test can compare what a page sent with what arrived. Server
 * and array are shared by the tests, while each test opens a page of its own.
 */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, beforeEach, expect, test } from "vitest";
import { allHandlersReady, createIpcHandler } from "../../main/frame/ipc";
import { type PageServer, servePath, startPageServer } from "../../main/frame/page-server";
import { currentBuild } from "../../scripts/builds.mjs";
import { withSecret } from "../../shared/wire";
import { sharedBrowser } from "../harness/browser";
import { endAfterwards, endAtLast } from "../harness/endings";

const KEY = "the-key-of-this-start";
/** More than the socket of a closing page delivers, and little enough for its last half second. */
const LARGE = 300_000;

let server: PageServer;
/**
 * One entry for each write that arrived, in order of arrival: path and length, and for an
 * attachment its last byte as well.
 */
const written: string[] = [];

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is why the tests take the address from
  // server.origin.
  server = await startPageServer({
    port: 0,
    key: KEY,
    pageFolder: join(currentBuild()?.folder ?? "", "renderer"),
    theme: () => "light",
  });
  endAtLast(server.close);
  createIpcHandler("study:read-file", (_sender, path) => path);
  createIpcHandler("study:write-file", (_sender, path, content) => {
    written.push(`${path} ${content.length}`);
    return undefined;
  });
  createIpcHandler("study:write-attachment", (_sender, { relPath, bytes }) => {
    written.push(`${relPath} ${bytes.length} ${bytes.at(-1)}`);
    return { relPath };
  });
  servePath("/pictures/", (_request, response) => {
    response.setHeader("Content-Type", "image/svg+xml");
    response.end('<svg xmlns="http://www.w3.org/2000/svg" width="16" height="9" />');
  });
  allHandlersReady();
});
beforeEach(() => {
  // Emptied in place, as the handlers go on pushing into this same array.
  written.length = 0;
});

/**
 * The default address is worked out at each call, when the server already runs. The key stands
 * behind the #, a part that browsers don't send to a server.
 */
async function openPage(address = `${server.origin}/#key=${KEY}`): Promise<Page> {
  const page = await (await sharedBrowser()).newPage();
  endAfterwards(() => page.close());
  await page.goto(address);
  return page;
}

const ask = (page: Page) => page.evaluate(() => window.api.study.readFile("/note.md"));

test("the key leaves the address at once, and a reload still works", async () => {
  const page = await openPage();
  expect(page.url()).toBe(`${server.origin}/`);
  expect(await ask(page)).toBe("/note.md");
  // The address no longer holds the key, so the reloaded page must have kept it elsewhere.
  await page.reload();
  expect(await ask(page)).toBe("/note.md");
});

test("a page without the key waits until the host has brought it", async () => {
  const page = await openPage(server.origin);
  // Not awaited yet: the key comes only in the next step, so waiting here would never end.
  const answer = ask(page);
  await page.evaluate((key) => {
    // Stored before the event is sent, so that whoever hears the event finds the key.
    sessionStorage.setItem("quillmarsh:key", key);
    dispatchEvent(new Event("quillmarsh:key"));
  }, KEY);
  expect(await answer).toBe("/note.md");
});

test("a connected page gets pictures from the back end", async () => {
  const page = await openPage();
  await ask(page);
  const readWidth = (address: string) =>
    page.evaluate(async (address) => {
      const picture = new Image();
      picture.src = address;
      // A picture that is refused then shows as width 0 instead of ending the test.
      await picture.decode().catch(() => {});
      return picture.naturalWidth;
    }, address);
  expect(await readWidth(withSecret("/pictures/ark.svg", KEY))).toBe(16);
  // The browser shows its cookie to every server of this machine.
  expect(await readWidth("/pictures/ark.svg")).toBe(0);
});

test.each([
  ["closes", "pagehide", (page: Page) => page.close()],
  ["reloads", "pagehide", (page: Page) => page.reload()],
  ["reloads", "beforeunload", (page: Page) => page.reload()],
])(
  "what a page sends while it %s arrives whole, once and in order (%s)",
  async (_, event, leave) => {
    const page = await openPage();
    await ask(page);
    await page.evaluate(
      ([event, size]) => {
        const { study } = window.api;
        addEventListener(event, () => {
          void study.writeFile("second", "x".repeat(size));
          void study.writeAttachment({
            studyPath: "",
            relPath: "third",
            bytes: new Uint8Array(size).fill(7),
          });
          void study.writeFile("last", "");
        });
        // Sent right before the page leaves, so the three later writes may overtake it unless the
        // order is kept.
        void study.writeFile("first", "x".repeat(size)); // may still be on its way
      },
      [event, LARGE] as const,
    );
    await leave(page);
    // Comparing the whole array also catches a message that came twice or was cut short. It polls
    // because the page can be gone before the server has read everything.
    await expect
      .poll(() => written, { timeout: 5000 })
      .toEqual([`first ${LARGE}`, `second ${LARGE}`, `third ${LARGE} 7`, "last 0"]);
  },
);
