/*
 * Works the graph of a linked study with mouse and keyboard. The nodes are reached by their places
 * on the page, and the label of the context menu tells which node is at a place. The tests filter,
 * drag, hide and open nodes, look at the exported picture, restart the program, and follow a
 * search of Scripture into the notes it makes. A place holds only while the layout rests, so the
 * steps that need one wait for the graph or pause first.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { chooseInDialog } from "../harness/dialogs";
import { findNodes, graphOf, type Place, waitForGraph } from "../harness/graph";
import { makeLinkedStudy } from "../harness/linked-study";
import { startProgram } from "../harness/program";

async function findNode(page: Page, name: string): Promise<Place> {
  const menu = page.getByRole("menu");
  // Opens the menu of one node after another until its label is the whole name sought. The places
  // are read once, so the layout should be at rest before the call. Escape closes the menu in
  // either case, which leaves the page free for the next click.
  for (const place of await findNodes(page)) {
    await page.mouse.click(place.x, place.y, { button: "right" });
    const isSought = (await menu.getAttribute("aria-label")) === name;
    await page.keyboard.press("Escape");
    if (isSought) return place;
  }
  throw new Error(`There is no node "${name}"`);
}

async function openStudy(hasGraphicsCard = false) {
  const study = await makeLinkedStudy();
  const program = await startProgram();
  const { page } = program;
  if (hasGraphicsCard) {
    await page.addInitScript(() => {
      const { getParameter } = WebGL2RenderingContext.prototype;
      // A plain function is needed here, as an arrow function would not get the context as its
      // "this". All other queries go on to the real method.
      WebGL2RenderingContext.prototype.getParameter = function (name) {
        const isRendererName = name === 0x9246;
        return isRendererName ? "A graphics card" : getParameter.call(this, name);
      };
    });
    // The init script takes effect only with the next load.
    await page.reload();
  }
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await chooseInDialog(page, study);
  await page.getByRole("button", { name: "Graph View" }).click();
  return { ...program, study };
}

/** A layout takes 10 s to come to rest, on any machine. */
const PATIENTLY = { timeout: 120_000 };

test.each([
  ["without a graphics card", false],
  ["with one", true],
])(
  "a note is found, held in place, hidden and opened %s",
  PATIENTLY,
  async (_name, hasGraphicsCard) => {
    const { page } = await openStudy(hasGraphicsCard);
    await graphOf(page).waitFor();
    await page.keyboard.press("/");
    await page.keyboard.type("covenant — ");
    await page.getByRole("tab", { name: "AI" }).click(); // the assistant takes the controls' place
    // The same key brings the controls back with "covenant — " still in the field. End puts the
    // caret behind it, so that the whole search reads "covenant — jonah" and leaves one node.
    await page.keyboard.press("/");
    await page.getByRole("tab", { name: "Controls", selected: true }).waitFor();
    await page.keyboard.press("End");
    await page.keyboard.type("jonah");
    await waitForGraph(page, 1);

    const [node = { x: 0, y: 0 }] = await findNodes(page);
    const choose = async (place: Place, entry: string) => {
      await page.mouse.click(place.x, place.y, { button: "right" });
      await page.getByRole("menu", { name: "Covenant — Jonah" }).getByText(entry).click();
    };
    await choose(node, "Pin in place");
    await page.mouse.move(node.x, node.y);
    await page.mouse.down();
    // Several small moves make this a drag, as a hand would do it, and not one jump.
    await page.mouse.move(node.x - 150, node.y + 100, { steps: 5 });
    await page.mouse.up();
    await page.waitForTimeout(1000); // an unpinned one would go back
    // The menu is opened where the node was dropped: one found at (400, 300) must now be at (250,
    // 400). Had it gone back, no menu of that name would open here.
    const moved = { x: node.x - 150, y: node.y + 100 };
    await choose(moved, "Hide node");
    await page.getByText("No nodes match the current filters.").waitFor();
    await page.setViewportSize({ width: 720, height: 480 }); // the dock covers most of its foot
    await page.getByText("1 hidden").getByRole("button", { name: "Show all" }).click();
    // The node is sought again below, since neither its old place nor the old size of the window
    // holds any longer.
    await waitForGraph(page, 1); // until then the camera follows the layout
    await page.getByRole("button", { name: "Fit to screen" }).click();
    const [shown = { x: 0, y: 0 }] = await findNodes(page);
    await page.mouse.click(shown.x, shown.y);
    // Nothing waits for the note to open first, so the words must reach it however long that
    // takes.
    await page.keyboard.type("Nineveh. "); // at once
    await page.getByRole("tab", { name: "Covenant — Jonah", selected: true }).waitFor();
    await page.locator(".cm-focused", { hasText: "Nineveh. " }).waitFor();
  },
);

/** The colours round a picture's edge that the page is about to save. */
async function readEdgeColors(page: Page, save: () => Promise<void>): Promise<string[]> {
  // This is not awaited here, because it ends only when the save below makes the page create its
  // picture.
  const colors = page.evaluate(async () => {
    const { createObjectURL } = URL;
    const picture = await new Promise<Blob>((resolve) => {
      // Takes the place of the real function for one picture. It still returns a working address,
      // so the save itself goes on as usual.
      URL.createObjectURL = (blob: Blob) => {
        resolve(blob);
        return createObjectURL(blob);
      };
    });
    URL.createObjectURL = createObjectURL;
    const image = await createImageBitmap(picture);
    const { width, height } = image;
    const context = new OffscreenCanvas(width, height).getContext("2d");
    context?.drawImage(image, 0, 0);
    // Four strips, each one pixel thick: top, bottom, left and right. For a picture of 800 × 600
    // the bottom one starts at (0, 599) and the right one at (799, 0).
    const sides = [
      [0, 0, width, 1],
      [0, height - 1, width, 1],
      [0, 0, 1, height],
      [width - 1, 0, 1, height],
    ] as const;
    // Each pixel's four bytes are read as one number. On a little-endian machine red comes last,
    // so opaque rgb(10, 10, 10) gives ff0a0a0a.
    const pixels = sides.flatMap(([x, y, w, h]) =>
      Array.from(
        new Uint32Array(context?.getImageData(x, y, w, h).data.buffer ?? new ArrayBuffer()),
      ),
    );
    // The set drops repeats, so an edge of one colour all round gives a list of one entry.
    return Array.from(new Set(pixels), (pixel) => pixel.toString(16));
  });
  await save();
  return colors;
}

test("the graph is found as it was left, and its picture has a ground and every name", async () => {
  const { page, folders, closeWindow, study } = await openStudy();
  await page.getByRole("button", { name: "Show graph controls" }).click();
  await page.getByRole("button", { name: "Filter by folder…" }).click();
  await page.getByRole("checkbox", { name: "Grace" }).check();
  await page.getByRole("checkbox", { name: "Hide orphans" }).check();
  // This is the count with both filters on. The same count after the restart shows that the
  // filters were kept.
  await page.getByRole("img", { name: "Graph: 24 nodes" }).waitFor();
  await page.waitForTimeout(1000); // until the nodes have places
  const save = () => page.getByRole("button", { name: "Export PNG" }).click();
  expect(await readEdgeColors(page, save)).toEqual(["ff0a0a0a"]); // nothing is cut off
  await closeWindow();

  const { page: next } = await startProgram({ folders });
  await next.getByRole("button", { name: "Open an existing folder" }).click();
  await next.getByTitle(study).click();
  await next.getByRole("img", { name: "Graph: 24 nodes" }).waitFor();
});

test("a search of Scripture draws itself, and makes notes from it", PATIENTLY, async () => {
  const { page, study } = await openStudy();
  await page.getByRole("button", { name: "Open Bible" }).click();
  const search = page.getByRole("searchbox", { name: "Search Scripture" });
  await search.fill('"fountain of living waters"');
  const tab = page.getByRole("tab", { name: "Search Graph" });
  await waitForGraph(page, 3);
  // The graph has opened in a tab of its own, yet the person can go on typing in the search field.
  expect(await search.evaluate((field) => field === document.activeElement)).toBe(true);

  const term = await findNode(page, "fountain of living waters");
  await page.mouse.click(term.x, term.y);
  await page.getByText("Created Fountain Of Living Waters topic index.").waitFor();
  // Brings the graph to the front and lets it settle again before the next node is sought by its
  // place.
  await tab.click();
  await waitForGraph(page, 3);
  const verse = await findNode(page, "Jeremiah 2:13");
  await page.mouse.click(verse.x, verse.y);
  await page.getByText("Created 1 connected verse note.").waitFor();

  const topic = "Fountain Of Living Waters";
  const folder = join(study, "Topics", topic);
  // The file name has "2.13" where the link in the index has "2:13".
  const note = `${topic} — Jeremiah 2.13.md`;
  // Sorted, because readdir promises no order. The note comes first, as a space sorts before a
  // full stop.
  expect((await readdir(folder)).sort()).toEqual([note, `${topic}.md`]);
  expect(await readFile(join(folder, `${topic}.md`), "utf8")).toContain("- [[Jeremiah 2:13]]");
  expect(await readFile(join(folder, note), "utf8")).toContain("> For my people have committed");
});
