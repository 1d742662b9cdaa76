import type { Locator, Page } from "playwright-core";
import { measureBusyTime, ninetyFifth } from "./busy-time";
import { openGeneratedStudy } from "./open-study";
import { type BenchRow, once } from "./row";
import { LONG_NOTE, VERY_LONG_NOTE } from "./study-generator";

export const rows: BenchRow[] = [
  {
    what: "one step of a divider between two notes of 200 KB, 95 of 100",
    limit: 21,
    unit: "ms",
    measure: async () => {
      const page = await showLongNotes();
      return measureDrag(page, page.getByLabel("Resize panes"), (step) => ({
        x: 340 + 6 * step,
        y: 400,
      }));
    },
  },
  {
    what: "one step of a dragged tab above two notes of 200 KB, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: async () => {
      const page = await showLongNotes();
      return measureDrag(page, page.getByRole("tab").first(), (step) => ({
        x: 100 + 9 * step,
        y: 22 + step,
      }));
    },
  },
];

/** The program with a study of 5,000 notes, and the long one in both panes. */
export const showLongNotes = once(async () => {
  const tabs = [LONG_NOTE, VERY_LONG_NOTE];
  const page = await openGeneratedStudy({ panes: [tabs, tabs] });
  await page.getByLabel("Resize panes").waitFor();
  return page;
});

/** For how long one move of the mouse keeps the window's thread busy, in 95 of 100 cases. */
export async function measureDrag(
  page: Page,
  handle: Locator,
  placeAt: (step: number) => { x: number; y: number },
): Promise<number> {
  const measure = await measureBusyTime(page);
  await handle.hover();
  await page.mouse.down();
  const durations: number[] = [];
  for (let step = 0; step < 100; step++) {
    const { x, y } = placeAt(step);
    durations.push(await measure(() => page.mouse.move(x, y)));
  }
  await page.mouse.up();
  return ninetyFifth(durations);
}
