/*
 * Calls `window.api.study` from inside the page and compares its answers with the real files. The
 * first test follows one note from its making to the trash while a list in the page gathers the
 * events; the second ends the program in the middle of large saves and reads what is left on the
 * disk.
 */
import { appendFile, mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startProgram } from "../harness/program";

test("makes, writes, renames and trashes notes, and hears of what others change", async () => {
  const { page, folders } = await startProgram();
  const study = join(folders.documents, "Study");
  await mkdir(study, { recursive: true });
  await writeFile(join(study, "Ruth.md"), "In the days when the judges ruled");

  // The handle keeps the list alive in the page, where the listeners go on adding to it. They are
  // set before `watch`, so no early event is missed.
  const events = await page.evaluateHandle(async (study) => {
    const events: string[] = [];
    window.api.study.onTreeChanged((root) => events.push(`tree of ${root}`));
    window.api.study.onFileContentChanged((path) => events.push(`text of ${path}`));
    await window.api.study.watch(study);
    return events;
  }, study);
  // On a busy machine one change may be told in two parts.
  const heard = () => events.evaluate((events) => Array.from(new Set(events)));

  const renamed = await page.evaluate(async (study) => {
    const { api } = window;
    const note = await api.study.createNoteSeeded(study, "Psalm 23: a song", "draft");
    await api.study.writeFile(note, "The LORD is my shepherd; שָׁלוֹם");
    return api.study.renameFile(note, "Shepherd [1]");
  }, study);
  expect(renamed).toBe(join(study, "Shepherd [1].md"));
  expect(await readFile(renamed, "utf8")).toBe("The LORD is my shepherd; שָׁלוֹם");
  // The program's own writing is heard as a change of the tree, not of a text; the latter is
  // expected only after the change from outside below.
  await expect.poll(heard).toEqual([`tree of ${study}`]);

  await appendFile(join(study, "Ruth.md"), ", there was a famine");
  await expect.poll(heard).toEqual([`tree of ${study}`, `text of ${join(study, "Ruth.md")}`]);

  // Read as a pattern, "Shepherd [1].md" would match this name. The deletion must take the
  // brackets literally and leave this note alone.
  await writeFile(join(study, "Shepherd 1.md"), "another note");
  await page.evaluate((path) => window.api.study.deleteFile(path), renamed);
  const tree = await page.evaluate((study) => window.api.study.listFiles(study), study);
  expect(tree.children?.map(({ name }) => name)).toEqual(["Ruth.md", "Shepherd 1.md"]);
  if (process.platform === "linux") {
    const trash = join(folders.home, ".local/share/Trash/files"); // the names there are its own
    const trashed = (await readdir(trash)).map((name) => readFile(join(trash, name), "utf8"));
    expect(await Promise.all(trashed)).toEqual(["The LORD is my shepherd; שָׁלוֹם"]);
  }
});

test.each(["told to end", "closed by the person"])(
  "a note is whole when the program is %s during a large save",
  async (ending) => {
    const { page, folders, stop, closeWindow } = await startProgram();
    const note = join(folders.documents, "Long.md");
    await mkdir(folders.documents, { recursive: true });
    await writeFile(note, "old");
    await page.evaluate((note) => {
      // None of the three saves is awaited, so they are still under way at the end. The last one
      // has to win, complete.
      for (const letter of "abc") void window.api.study.writeFile(note, letter.repeat(3_000_000));
    }, note);
    expect(await (ending === "told to end" ? stop() : closeWindow())).toBe(0);
    // Compares to a boolean so that a failure doesn't print millions of letters.
    expect((await readFile(note, "utf8")) === "c".repeat(3_000_000)).toBe(true);
  },
);
