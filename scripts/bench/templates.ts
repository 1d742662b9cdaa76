import { measureBusyTime, ninetyFifth } from "./busy-time";
import { openGeneratedStudy } from "./open-study";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "a letter typed in a template's field, before 5,000 notes, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: typeSermonTitle,
  },
];

async function typeSermonTitle(): Promise<number> {
  const page = await openGeneratedStudy();
  await page.getByRole("button", { name: "Show sidebar" }).waitFor();
  await page.keyboard.press("Control+Shift+N");
  await page.getByRole("button", { name: "Sermon notes" }).click();
  await page.getByLabel("Sermon title").fill("");

  const measureStep = await measureBusyTime(page);
  const durations: number[] = [];
  for (const letter of "Gleaning behind ".repeat(6)) {
    durations.push(await measureStep(() => page.keyboard.type(letter)));
  }
  return ninetyFifth(durations);
}
