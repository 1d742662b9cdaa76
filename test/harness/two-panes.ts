import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { chooseInDialog } from "./dialogs";

/** Makes a study that shows its note, "Ruth.md", in two panes side by side, and opens it. */
export async function openInTwoPanes(page: Page, documents: string, text: string) {
  const study = join(documents, "Study");
  const note = join(study, "Ruth.md");
  const pane = (id: string) => ({ kind: "tabs", id, tabs: [note], activeTab: note });
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await writeFile(note, text);
  await writeFile(
    join(study, ".quillmarsh/workspace.json"),
    JSON.stringify({
      version: 2,
      root: {
        kind: "split",
        id: "both",
        direction: "horizontal",
        children: [pane("left"), pane("right")],
        sizes: [0.5, 0.5],
      },
      activeGroupId: "left",
      leftSidebarOpen: false,
      rightSidebarOpen: false,
      leftSidebarPanel: "topics",
    }),
  );
  await pickStudy(page, study);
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

export async function pickStudy(page: Page, study: string): Promise<void> {
  await page.getByRole("button", { name: "Begin a new study" }).click();
  await chooseInDialog(page, study);
}
