import type { Locator, Page } from "playwright-core";
import { measureBusyTime, ninetyFifth } from "./busy-time";
import { openGeneratedStudy } from "./open-study";
import { type BenchRow, once } from "./row";
import { LONG_NOTE } from "./study-generator";
import { compareTyping } from "./typing";

export const rows: BenchRow[] = [
  ...[70, 200].map((letterMs) => ({
    what: `words between both sidebars, ${letterMs} ms a letter, beside a bare editor`,
    limit: 1.5,
    unit: "×",
    measure: async () => compareTyping(await showBetweenSidebars(), letterMs),
  })),
  {
    what: "a letter typed in a note of 200 KB between both sidebars, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: async () => {
      const page = await showBetweenSidebars();
      return typeOften(page, page.getByRole("textbox", { name: "Note text" }));
    },
  },
  {
    what: "a letter typed in one of that note's property fields, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: async () => {
      const page = await showBetweenSidebars();
      const sidebar = page.getByRole("complementary", { name: "Right sidebar" });
      return typeOften(page, sidebar.getByLabel("speaker", { exact: true }));
    },
  },
];

/** The program with a study of 5,000 notes, both sidebars open beside the long one. */
const showBetweenSidebars = once(async () => {
  const page = await openGeneratedStudy({ panes: [[LONG_NOTE]] });
  await page.getByRole("button", { name: "Show sidebar" }).click();
  await page.getByRole("button", { name: "Search", exact: true }).click();
  // On a busy machine the window may rest in between, as it waits for the next notes.
  await page.getByText("Type to search your notes").waitFor({ timeout: 300_000 });
  await page.getByRole("toolbar").getByRole("button", { name: "Notes" }).click();
  await page.getByRole("button", { name: "+ Add property" }).click();
  const name = page.getByLabel("Property name").last();
  await name.fill("speaker");
  await name.press("Enter");
  return page;
});

async function typeOften(page: Page, field: Locator): Promise<number> {
  const measureStep = await measureBusyTime(page);
  await field.focus();
  const durations: number[] = [];
  for (let i = 0; i < 100; i++) durations.push(await measureStep(() => page.keyboard.press("%")));
  const text = (await field.inputValue().catch(() => field.innerText())) ?? "";
  if (!text.includes("%")) throw new Error("Nothing was typed");
  return ninetyFifth(durations);
}
