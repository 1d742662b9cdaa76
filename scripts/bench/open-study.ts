import type { Page } from "playwright-core";
import { startProgram } from "../../test/harness/program";
import { fillStudy, pickStudy } from "../../test/harness/study";
import { copyGeneratedStudy, type StudySize } from "./study-generator";

/** The program with a generated study, to which `plan` adds notes and panes. */
export async function openGeneratedStudy(
  plan: Parameters<typeof fillStudy>[1] = {},
  size: Partial<StudySize> = {},
): Promise<Page> {
  const study = await copyGeneratedStudy(size);
  await fillStudy(study, plan);
  const { page } = await startProgram();
  await page.setViewportSize({ width: 1280, height: 820 });
  await pickStudy(page, study);
  return page;
}
