import { chooseInDialog } from "../../test/harness/dialogs";
import { startProgram } from "../../test/harness/program";
import { measureBusyTime, ninetyFifth } from "./busy-time";
import type { BenchRow } from "./row";
import { copyGeneratedStudy } from "./study-generator";

export const rows: BenchRow[] = [
  {
    what: "a letter typed in a template's field, before 5,000 notes, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: typeSermonTitle,
  },
];

async function typeSermonTitle(): Promise<number> {
  const { page } = await startProgram();
  await page.setViewportSize({ width: 1280, height: 820 });
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await chooseInDialog(page, await copyGeneratedStudy());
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
