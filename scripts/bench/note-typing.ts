import type { Step } from "../../test/harness/ai-provider";
import { startChat } from "../../test/harness/chat";
import { makeStudy, pickStudy } from "../../test/harness/study";
import { measureBusyTime, measureTasks, ninetyFifth } from "./busy-time";
import type { BenchRow } from "./row";

export const rows: BenchRow[] = [
  {
    what: "a letter typed in a note of 200 KB while the assistant types there, 95 of 100",
    limit: 16,
    unit: "ms",
    measure: typeTogether,
  },
];

const PARAGRAPH = `${"And it came to pass in the days of the judges. ".repeat(10)}\n\n`;
const LONG_TEXT = `Put this better\n\n${PARAGRAPH.repeat(200_000 / PARAGRAPH.length)}`;

async function typeTogether(): Promise<number> {
  const args = { path: "Ruth.md", old_string: "Put this better", new_string: PARAGRAPH.repeat(20) };
  const steps: Step[] = [{ call: "edit_note", args }];
  const { program, ask } = await startChat("openai-compat", () => steps, { pauseMs: 10 });
  const { page } = program;
  const plan = { notes: { "Ruth.md": LONG_TEXT }, panes: [["Ruth.md"]] };
  const study = await makeStudy(program.folders.documents, plan);
  await pickStudy(page, study);

  const editor = page.getByRole("textbox", { name: "Note text" });
  await editor.click();
  await measureBusyTime(page); // the study is taken in
  await ask(["Put it better"], study);
  await editor.getByText("And it came to pass in the days of the judges. And").first().waitFor();
  const presses = 100;
  const durations = await measureTasks(page, async () => {
    for (let i = 0; i < presses; i++) await page.keyboard.press("%");
  });
  // A key has no task that is known by name, so the longest ones count, as many as keys.
  return ninetyFifth(durations.toSorted((a, b) => b - a).slice(0, presses));
}
