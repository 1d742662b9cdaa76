import { measureBusyTime, median, ninetyFifth } from "./busy-time";
import { openGeneratedStudy } from "./open-study";
import { type BenchRow, once } from "./row";
import { LONG_NOTE } from "./study-generator";

export const rows: BenchRow[] = [
  {
    what: "showing the Notes panel with 5,000 notes",
    limit: 150,
    unit: "ms",
    measure: async () => (await usePanels()).showingMs,
  },
  {
    what: "marking another note as open in the Notes panel",
    limit: 10,
    unit: "ms",
    measure: async () => (await usePanels()).markingMs,
  },
  {
    what: "a key press in a note of 200 KB beside the Notes panel, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: async () => (await usePanels()).keyMs,
  },
  {
    what: "a word in the search panel, to its rows",
    limit: 50,
    unit: "ms",
    measure: async () => (await usePanels()).wordMs,
  },
  {
    what: "a single letter in the search panel, to its rows",
    limit: 250,
    unit: "ms",
    measure: async () => (await usePanels()).letterMs,
  },
];

/** Goes through the panels of a large study. Each figure is the middle one of several. */
const usePanels = once(async () => {
  const page = await openGeneratedStudy();
  await page.getByRole("button", { name: "Show sidebar" }).click();
  const notes = page.getByRole("list", { name: "Notes", exact: true }).getByRole("button");
  await notes.first().waitFor();
  const measureStep = await measureBusyTime(page);

  const showSearch = () => page.getByRole("button", { name: "Search", exact: true }).click();
  const showNotes = () => page.getByRole("toolbar").getByRole("button", { name: "Notes" }).click();
  const showing: number[] = [];
  for (let i = 0; i < 5; i++) {
    await showSearch();
    showing.push(await measureStep(showNotes));
  }

  // What it costs to change between two tabs, with the panel and without.
  for (const i of [5, 6]) await notes.nth(i).click();
  const tabs = page.getByRole("tab");
  await tabs.nth(1).waitFor();
  const measureChange = async () => {
    const changes: number[] = [];
    for (let i = 0; i < 20; i++) changes.push(await measureStep(() => tabs.nth(i % 2).click()));
    return median(changes);
  };
  const changeWithPanel = await measureChange();
  await page.getByRole("button", { name: "Hide sidebar" }).click();
  const changeAlone = await measureChange();
  await page.getByRole("button", { name: "Show sidebar" }).click();

  await page.getByRole("button", { name: LONG_NOTE.replace(".md", "") }).click();
  await page.locator(".cm-content").click();
  const keys: number[] = [];
  for (let i = 0; i < 100; i++) keys.push(await measureStep(() => page.keyboard.press("a")));

  await showSearch();
  const search = async (query: string) => {
    await page.getByRole("searchbox").fill("");
    await page.getByText("Type to search your notes").waitFor();
    return measureStep(async () => {
      await page.getByRole("searchbox").fill(query);
      // Looking for its role would have the window's thread go through the whole page each time.
      await page.locator('[aria-label="Notes found"]').waitFor();
    });
  };
  const words: number[] = [];
  for (const word of ["grace", "faith", "heaven", "prayer", "peace"]) {
    words.push(await search(word));
  }
  const letters: number[] = [];
  for (const letter of "aeist") letters.push(await search(letter));
  return {
    showingMs: median(showing),
    markingMs: changeWithPanel - changeAlone,
    keyMs: ninetyFifth(keys),
    wordMs: median(words),
    letterMs: median(letters),
  };
});
