/*
 * Drives the window through Playwright and checks three places where notes and Scripture meet: the
 * card over a reference, a topic's page and the heat map. The tests share `openPage`, which writes
 * the notes, opens the first at the left and puts the tab under test beside it. What an edit leads
 * to is polled, on the page or in the saved note, because it shows some time after the keys are
 * pressed.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openStudy } from "../harness/study";

/** The window with a study of these notes: the first one at the left, a tab beside it. */
async function openPage(notes: Record<string, string>, tab: string) {
  // String keys such as these keep their order, so the caller's first note is the one opened and
  // read back; the others merely lie in the study.
  const [note = ""] = Object.keys(notes);
  const { page, study } = await openStudy({
    notes,
    panes: [[note], [tab]],
    focusedPane: 1,
    hasRightSidebar: false,
  });
  await page.setViewportSize({ width: 1280, height: 820 });
  return {
    page,
    text: page.getByRole("textbox", { name: "Note text" }),
    readNote: () => readFile(join(study, note), "utf8"),
    listTabs: () => page.getByRole("tab").allTextContents(),
  };
}

test("a passage is read where a note names it, put there, and taken back", async () => {
  const note = "See **[[John 3:36-4:1]]**.\n\nAmen";
  const { page, text, readNote } = await openPage({ "Faith.md": note }, "bible://John/3");
  await text.getByText("John 3:36-4:1").hover();
  const card = page.getByRole("dialog", { name: "Bible reference John 3:36-4:1" });
  const tip = page.getByRole("tooltip", { name: "Open John 3:36-4:1" });
  await tip.waitFor();
  const [tipBox, cardBox] = [await tip.boundingBox(), await card.boundingBox()];
  expect((tipBox?.y ?? 0) + (tipBox?.height ?? 0)).toBeLessThan(cardBox?.y ?? 0);
  await card.getByText("he that believeth not the Son").click();
  // The quote has to land between the paragraph that names the passage and "Amen", not at the end
  // of the note. Two `>` lines are expected, since John 3:36-4:1 is one verse from each chapter.
  await expect
    .poll(readNote)
    .toMatch(/\*\.\n\n> He that .+\n> When therefore .+\n— \[\[John 3:36-4:1\]\] \(KJV\)\n\nAmen$/);
  await page.keyboard.press("Control+z");
  await expect.poll(readNote).toBe(note);
});

test("a topic's page follows what is typed in its notes, and opens what it names", async () => {
  const { page, text, listTabs } = await openPage(
    {
      "Kin.md": "---\ntopics: [Grace]\n---\nSee Ruth 1:16.\n",
      "Topics/Grace/Grace.md": "# Grace\n\nA gift, as in [[John 1:16]].",
      "Topics/Grace/grace.markdown": "John 3:16-4:2, John 3, John 3:16 and John 3:16",
    },
    "topic://Grace",
  );
  await page.getByText("3 notes · 5 verses").waitFor();
  const chips = page.getByRole("region", { name: "Scripture referenced" }).getByRole("button");
  // The order is that of the Bible, not of the notes: Ruth before John, a whole chapter before its
  // verses, the longer of two passages with the same start first. John 3:16 is written twice but
  // counted once, which makes five.
  expect(await chips.allTextContents()).toEqual([
    ...["Ruth 1:16", "John 1:16", "John 3", "John 3:16–4:2", "John 3:16"],
  ]);
  await page.getByRole("button", { name: "Overview Grace A gift, as in John 1:16." }).waitFor();
  const others = page.getByRole("region", { name: "Other notes" }).getByRole("button");
  // Of the three notes, Grace.md already stands above as the overview.
  expect(await others.count()).toBe(2);

  await text.click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type("Genesis 1:1");
  await expect.poll(() => chips.first().textContent()).toBe("Genesis 1:1");
  await page.getByText("See Ruth 1:16. Genesis 1:1").waitFor();

  await page.getByRole("button", { name: "John 3:16–4:2" }).click();
  await expect.poll(listTabs).toContain("John 3:16");
});

test("the heat map counts what notes cite, and its panel can be reached", async () => {
  const { page, text, listTabs } = await openPage(
    { "Love.md": "John 3:16-18 and [[John 3:16]], Psalm 23\n" },
    "heatmap://canon",
  );
  const cell = page.getByRole("button", { name: "John chapter 3, 4 mentions" });
  await cell.hover();
  const panel = page.getByRole("complementary").filter({ hasText: "Most-cited verses here" });
  // Reference and count run together in the text: "John 3:162" is John 3:16, cited 2 times, once
  // within 16-18 and once alone. With verses 17 and 18 that makes the cell's 4 mentions.
  await expect
    .poll(() => panel.getByRole("listitem").allTextContents())
    .toEqual(["John 3:162", "John 3:171", "John 3:181"]);
  // The Protestant canon has 1189 chapters, and John 3 alone is counted here: "Psalm 23" names no
  // verse and so adds no mention.
  expect(await page.getByRole("button", { name: /chapter \d+, 0 mentions/ }).count()).toBe(1188);

  await text.click();
  await page.keyboard.press("Control+End");
  await page.keyboard.type("Ruth 1:16");
  await page.getByRole("button", { name: "Ruth chapter 1, 1 mentions" }).waitFor();

  await cell.hover();
  const open = panel.getByRole("button", { name: "Open John 3" });
  await open.waitFor();
  const target = await open.boundingBox();
  await page.mouse.move((target?.x ?? 0) + 5, (target?.y ?? 0) + 5, { steps: 30 }); // over other cells
  await open.click();
  await expect.poll(listTabs).toContain("John 3");
});
