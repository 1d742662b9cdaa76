import { renderMarkdown } from "../../renderer/reading/markdown";
import { stripPageMarkers } from "../../renderer/reading/text-filters";
import { startProgram } from "../../test/harness/program";
import { makeStudy, pickStudy } from "../../test/harness/study";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "a chapter of 300 KB as HTML",
    limit: 50,
    unit: "ms",
    measure: async () => measureHtml(makeChapter()),
  },
  {
    what: "a chapter of 300 KB to read for the first time, from the click to its page",
    limit: 100,
    unit: "ms",
    measure: () => measurePage(makeChapter()),
  },
];

/** Like the chapters of a book that note packs install. */
function makeChapter(): string {
  const words = [
    "All that was made was made by him, and without him there is nothing. ",
    "So the *first* words of this book are those of the first book of all, and on purpose. ",
    "What Moses tells of the beginning of time, [[John]] tells of what was before it. ",
    "In him was life, and the life was the light of men; and the light shines in the darkness. ",
  ].join("");
  const page = (number: number) =>
    [
      `## Section ${number}`,
      words.repeat(2),
      `> [[Commentary#page-${number}]] (p. ${number})`,
      words.repeat(3),
      `> ${words}`,
    ].join("\n\n");
  const pages = Array.from({ length: 200 }, (_, i) => page(i + 1)).join("\n\n");
  return `---\ntype: chapter\n---\n# The Word\n\n${pages}`.slice(0, 300_000);
}

/** The fastest of 15 times, as other programs may keep the machine busy. */
function measureHtml(chapter: string): number {
  const durations = Array.from({ length: 15 }, () => {
    const begun = performance.now();
    renderMarkdown(stripPageMarkers(chapter), { studyPath: "/study" });
    return performance.now() - begun;
  });
  return Math.min(...durations);
}

/** From the tab of a short note to the chapter's. */
async function measurePage(chapter: string): Promise<number> {
  const { page, folders } = await startProgram();
  const study = await makeStudy(folders.documents, {
    notes: { "Chapter.md": chapter, "Short.md": "A short note." },
    panes: [["Short.md", "Chapter.md"]],
  });
  await pickStudy(page, study);
  await page.locator(".cm-content").click();
  await page.keyboard.press("Control+e");
  await page.locator(".rv-prose").waitFor();
  return page.evaluate(openChapter);
}

/** In the page: until the chapter has been painted. */
async function openChapter(): Promise<number> {
  const nextPicture = () =>
    new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

  const tabs = Array.from(document.querySelectorAll<HTMLElement>("[role=tab]"));
  const begun = performance.now();
  tabs.find((tab) => tab.textContent === "Chapter")?.click();
  do await nextPicture();
  while (!document.querySelector(".rv-chapter")?.firstElementChild?.firstElementChild);
  return performance.now() - begun;
}
