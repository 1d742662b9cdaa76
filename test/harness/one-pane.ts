/*
 * Writes a workspace layout with a single tab and both sidebars closed into the study, then opens
 * it and waits for the editor to show.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { pickStudy } from "./two-panes";

/** Opens a study that shows one of its notes, and hands back the editor. */
export async function openInOnePane(page: Page, study: string, name: string): Promise<Locator> {
  const note = join(study, name);
  // The active group has to name the id of the root, and the active tab one of its tabs.
  const layout = {
    version: 2,
    root: { kind: "tabs", id: "only", tabs: [note], activeTab: note },
    activeGroupId: "only",
    leftSidebarOpen: false,
    rightSidebarOpen: false,
    leftSidebarPanel: "topics",
  };
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  // Has to be in place before the study is picked.
  await writeFile(join(study, ".quillmarsh/workspace.json"), JSON.stringify(layout));
  await pickStudy(page, study);
  const editor = page.locator(".cm-content");
  await editor.waitFor();
  return editor;
}
