import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { makeStudy, pickStudy } from "./study";

/** Makes a study that shows its note, "Ruth.md", in two panes side by side, and opens it. */
export async function openInTwoPanes(page: Page, documents: string, text: string) {
  const study = await makeStudy(documents, {
    notes: { "Ruth.md": text },
    panes: [["Ruth.md"], ["Ruth.md"]],
    hasRightSidebar: false,
  });
  await pickStudy(page, study);
  const note = join(study, "Ruth.md");
  const editors = page.locator(".cm-content");
  await expect.poll(() => editors.count()).toBe(2);
  return {
    study,
    note,
    left: editors.first(),
    right: editors.last(),
    readNote: () => readFile(note, "utf8").catch(() => null),
  };
}
