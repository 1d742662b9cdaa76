import { startProgram } from "../../test/harness/program";
import { makeStudy, pickStudy } from "../../test/harness/study";
import { measureDrag } from "./panes";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "one step of dragging the atlas at 600 %, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: measureMapDrag,
  },
];

async function measureMapDrag(): Promise<number> {
  const { page, folders } = await startProgram();
  await page.setViewportSize({ width: 1280, height: 820 });
  await pickStudy(page, await makeStudy(folders.documents, {}));
  await page.getByRole("button", { name: "Atlas" }).click();
  await page.getByLabel("Choose biblical era").selectOption("Apostolic Era"); // has the most places
  const percent = page.getByRole("button", { name: "Fit to screen" });
  while ((await percent.textContent()) !== "600%") {
    await page.getByRole("button", { name: "Zoom in" }).click();
  }
  return measureDrag(page, page.getByRole("main"), (step) => ({
    x: 640 - 5 * step,
    y: 410 + step,
  }));
}
