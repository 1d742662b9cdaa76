/*
 * Follows the backlinks of one note through the real window while other notes start to link to it.
 * Snapshots of the link index are cut down in the page to source paths, handed to the test through
 * an exposed function, and polled there. The links come first from the fixture, then from a file
 * written outside the program, then through the page's own API.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { copyFixtureStudy } from "../harness/fixture-study";
import { startProgram } from "../harness/program";

/** The page's way to the test: the notes that link to "The lost son", `null` without an index. */
declare function tell(sources: string[] | null): void;

test("the window learns of every new link, whoever wrote it", async () => {
  const study = await copyFixtureStudy();
  const { page } = await startProgram();
  let sources: string[] | null = null;
  await page.exposeFunction("tell", (told: string[] | null) => {
    sources = told?.map((path) => path.slice(study.length + 1)) ?? null;
  });
  await page.evaluate(async (study) => {
    window.api.linkIndex.onUpdated((snapshot) => {
      const links = snapshot?.backlinks.find(([path]) => path.endsWith("The lost son.md"))?.[1];
      // A null snapshot stays null, but an index without links to the note gives an empty list, so
      // the last poll can't mistake one for the other.
      tell(snapshot && (links ?? []).map(({ sourcePath }) => sourcePath));
    });
    await window.api.study.watch(study);
  }, study);
  await expect.poll(() => sources).toContain("Studies/Jonah/Outline.md");

  await writeFile(join(study, "From elsewhere.md"), "[[the lost son]]");
  await expect.poll(() => sources).toContain("From elsewhere.md");

  const ours = "Studies/Proverbs in pairs.md";
  await page.evaluate(
    (path) => window.api.study.writeFile(path, "[[Sermons/The lost son|him]]"),
    join(study, ours),
  );
  await expect.poll(() => sources).toContain(ours);

  await page.evaluate(() => window.api.study.unwatch());
  await expect.poll(() => sources).toBeNull();
});
