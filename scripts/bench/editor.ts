import { measureBusyTime, ninetyFifth } from "./busy-time";
import { showLongNotes } from "./panes";
import { type BenchRow, once } from "./row";

export const rows: BenchRow[] = [
  {
    what: "a letter typed in a note of 200 KB in two panes, 95 of 100",
    limit: 21,
    unit: "ms",
    measure: async () => (await writeInLongNote()).letterMs,
  },
  {
    what: "a caret move in a note of 200 KB in two panes, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: async () => (await writeInLongNote()).caretMs,
  },
  {
    what: "a note of 1 MB, opened in a tab",
    limit: 500,
    unit: "ms",
    measure: async () => {
      const page = await showLongNotes();
      const measureStep = await measureBusyTime(page);
      return measureStep(async () => {
        await page.getByRole("tab", { name: "Long note of 1 MB" }).first().click();
        await page.locator(".cm-line", { hasText: "Long note of 1 MB" }).waitFor();
      });
    },
  },
];

/** Types and moves in the middle of the long note. */
const writeInLongNote = once(async () => {
  const page = await showLongNotes();
  const measureStep = await measureBusyTime(page);
  const editor = page.getByRole("textbox", { name: "Note text" }).first();
  await editor.focus();
  for (let i = 0; i < 40; i++) await page.keyboard.press("PageDown");

  const pressOften = async (key: string) => {
    const durations: number[] = [];
    for (let i = 0; i < 100; i++) durations.push(await measureStep(() => page.keyboard.press(key)));
    return ninetyFifth(durations);
  };
  const caretMs = await pressOften("ArrowDown");
  const letterMs = await pressOften("%");
  if (!(await editor.innerText()).includes("%")) throw new Error("Nothing was typed");
  return { letterMs, caretMs };
});
