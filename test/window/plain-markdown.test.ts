/*
 * Reads a folder of plain markdown in the program and checks that pictures load, lists keep their
 * numbers and links lead to the right note or file. Files and panes are written before the study
 * is picked, so that it opens on the wanted note.
 */
import { cp, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { PROJECT } from "../../scripts/project.mjs";
import { shareProgram } from "../harness/program";
import { fillStudy, makeStudy, pickStudy } from "../harness/study";

test("notes from other programs can be read with their pictures, links and outlines", async () => {
  const { page, folders, opened } = await shareProgram();
  const study = await makeStudy(folders.documents, {});
  await cp(join(PROJECT, "test/plain-markdown"), study, { recursive: true });
  // Only the path is compared later, so the start of a PDF will do.
  await writeFile(join(study, "assets/handout.pdf"), "%PDF-1.4");
  await fillStudy(study, { panes: [["Prophecy/The last days.md"]] });
  await pickStudy(page, study);
  await page.getByRole("textbox", { name: "Note text" }).focus();
  await page.keyboard.press("Control+e");

  const prose = page.locator(".rv-prose");
  // A picture that hasn't loaded has a natural width of 0, so polling for the widths also waits
  // for loading.
  const readPictures = () =>
    prose
      .locator("img")
      .evaluateAll((pictures) =>
        pictures.map((picture) => (picture as HTMLImageElement).naturalWidth),
      );
  await expect.poll(readPictures).toEqual([320, 160]);
  const numbers = await prose
    .locator("ol")
    .evaluateAll((lists) => lists.map((list) => (list as HTMLOListElement).start));
  expect(numbers).toEqual([1, 2, 3, 4]);

  await prose.getByRole("link", { name: "the handout" }).click();
  // A file that is no note goes out of the window by its full path.
  await expect.poll(opened).toEqual([join(study, "assets/handout.pdf")]);

  const title = (name: string) => prose.getByRole("heading", { name });
  await prose.getByRole("link", { name: "The blessed hope" }).click();
  await title("The blessed hope").waitFor();
  await prose.getByRole("link", { name: "the last days" }).click();
  await prose.getByRole("link", { name: "Ruth in the field" }).click();
  await title("Ruth").waitFor();
  await expect.poll(readPictures).toEqual([120]);
});
