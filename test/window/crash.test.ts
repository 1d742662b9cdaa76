/*
 * Ends the program in the middle of saving, and checks that its next start completes the save.
 * Each test writes a small module that NODE_OPTIONS makes Node load ahead of the program; it
 * changes a method on the prototype which file handles share, so that one certain step kills the
 * process. The test first looks at the half-done file, to be sure that the end came where it
 * should. The second start gets the same folders but not the module.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { startProgram } from "../harness/program";
import { makeStudy, pickStudy } from "../harness/study";
import { makeTemporaryFolder } from "../harness/temporary-folder";

/** Loaded before the program, it ends that one where a note that got shorter is to be cut. */
const DIE_AT_THE_CUT = `
  import { open } from "node:fs/promises";
  const file = await open(process.execPath);
  Object.getPrototypeOf(file).truncate = () => process.kill(process.pid, "SIGKILL");
  await file.close();
`;

/**
 * Lets short writes through, but of one above 100,000 bytes writes only half and then kills the
 * process. The file is opened merely to get at the prototype.
 */
const DIE_WITHIN_A_LONG_WRITE = `
  import { open } from "node:fs/promises";
  const file = await open(process.execPath);
  const prototype = Object.getPrototypeOf(file);
  const { write } = prototype;
  prototype.write = async function (buffer, offset, length, position) {
    const part = length > 100_000 ? length / 2 : length;
    const answer = await write.call(this, buffer, offset, part, position);
    if (part < length) process.kill(process.pid, "SIGKILL");
    return answer;
  };
  await file.close();
`;

test("a canvas that the program could not write to its end is whole at its next start", async () => {
  const folder = await makeTemporaryFolder();
  const [canvas, script] = [join(folder, "Tent.excalidraw"), join(folder, "die.mjs")];
  await writeFile(script, DIE_WITHIN_A_LONG_WRITE);
  await writeFile(canvas, "old ".repeat(50_000));
  const program = await startProgram({
    env: { NODE_OPTIONS: `--import=${pathToFileURL(script)}` },
  });
  // At 160,000 bytes this is long enough for the trap, which stops after 80,000. What follows
  // there is the older, longer text, so "new old" marks the seam.
  const text = "new ".repeat(40_000);
  const writing = program.page.evaluate(
    async ([path, text]) => {
      const { study } = window.api;
      const found = await study.readCanvas(path);
      await study.writeCanvas(path, [new TextEncoder().encode(text)], found?.digest ?? null);
    },
    [canvas, text] as const,
  );
  // The call into the page may fail when the program dies, and that must not fail the test.
  await Promise.allSettled([writing, program.ended]);
  expect(await readFile(canvas, "utf8")).toContain("new old");

  const { page } = await startProgram({ folders: program.folders });
  expect(await page.evaluate((path) => window.api.study.readFile(path), canvas)).toBe(text);
});

test("a note that the program could not cut any more is cut at its next start", async () => {
  const folder = await makeTemporaryFolder();
  const script = join(folder, "die.mjs");
  await writeFile(script, DIE_AT_THE_CUT);
  const [longText, text] = ["Whither thou goest, I will go", "Entreat me not"];
  const study = await makeStudy(folder, { notes: { "Ruth.md": longText }, panes: [["Ruth.md"]] });
  const note = join(study, "Ruth.md");
  const program = await startProgram({
    env: { NODE_OPTIONS: `--import=${pathToFileURL(script)}` },
  });
  await pickStudy(program.page, study);
  await program.page.getByText(longText).click();
  await program.page.keyboard.press("Control+a");
  // Goes in as one input, so no save can fall between two letters.
  await program.page.keyboard.insertText(text);
  await program.ended;
  expect(await readFile(note, "utf8")).toBe(text + longText.slice(text.length));

  const { page } = await startProgram({ folders: program.folders });
  await page.getByRole("button", { name: "Open an existing folder" }).click();
  await page.getByTitle(study).click();
  // The exact match matters, as the uncut note would contain these words too.
  await page.getByText(text, { exact: true }).waitFor();
  expect(await readFile(note, "utf8")).toBe(text);
});
