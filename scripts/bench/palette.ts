import { measureBusyTime, median } from "./busy-time";
import { openGeneratedStudy } from "./open-study";
import { type BenchRow, once } from "./row";

export const rows: BenchRow[] = [
  {
    what: "the switcher among 5,000 notes, from the key to its list",
    limit: 50,
    unit: "ms",
    measure: async () => (await useSwitcher()).openingMs,
  },
  {
    what: "a letter typed in the switcher among 5,000 notes",
    limit: 16,
    unit: "ms",
    measure: async () => (await useSwitcher()).letterMs,
  },
];

/** Looks for notes of a large study again and again. */
const useSwitcher = once(async () => {
  const page = await openGeneratedStudy();
  await page.getByRole("button", { name: "Show sidebar" }).click();

  const measureStep = await measureBusyTime(page);
  const openings: number[] = [];
  const letters: number[] = [];
  const measuring: number[] = [];
  for (let i = 0; i < 20; i++) {
    openings.push(await measureStep(() => page.keyboard.press("Control+o")));
    await page.getByRole("option").first().waitFor();
    for (const letter of "study")
      letters.push(await measureStep(() => page.keyboard.press(letter)));
    await page.keyboard.press("Escape");
    measuring.push(await measureStep(() => page.keyboard.press("Shift"))); // which does nothing
  }
  const measuringMs = median(measuring);
  return { openingMs: median(openings) - measuringMs, letterMs: median(letters) - measuringMs };
});
