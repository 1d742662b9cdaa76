import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Page } from "playwright-core";
import { emptyWorkspace } from "../../shared/saved-layout";
import { emptyTabGroup, newPaneId, type PaneNode, type TabGroup } from "../../shared/workspace";
import { chooseInDialog } from "./dialogs";
import { shareProgram } from "./program";

/** What a study holds, and how it stands when it is opened. */
interface StudyPlan {
  /** The texts of its files, by their paths in the study. */
  notes?: Record<string, string>;
  /**
   * The tabs of each pane from left to right, the one in front first: a note by its path in the study,
   * anything else as its tab names it. Left out, the study has never been open.
   */
  panes?: string[][];
  /** The pane that has the focus, counted from 0. */
  focusedPane?: number;
  hasRightSidebar?: boolean;
}

/** Makes a study and opens it in the program that all tests of the file share. */
export async function openStudy(plan: StudyPlan) {
  const program = await shareProgram();
  const study = await makeStudy(program.folders.documents, plan);
  await pickStudy(program.page, study);
  return { ...program, study };
}

/** Makes a study in a folder, under a name that no other has. */
export async function makeStudy(folder: string, plan: StudyPlan): Promise<string> {
  await mkdir(folder, { recursive: true });
  const study = await mkdtemp(join(folder, "Study "));
  await fillStudy(study, plan);
  return study;
}

/** Writes notes and panes into a study that is there already. */
export async function fillStudy(study: string, plan: StudyPlan): Promise<void> {
  const { notes = {}, panes, focusedPane = 0, hasRightSidebar = true } = plan;
  for (const [name, text] of Object.entries(notes)) {
    await mkdir(dirname(join(study, name)), { recursive: true });
    await writeFile(join(study, name), text);
  }
  if (!panes) return;
  const groups = panes.map((names): TabGroup => {
    const tabs = names.map((name) => (name.includes("://") ? name : join(study, name)));
    return { ...emptyTabGroup(), tabs, activeTab: tabs[0] ?? null };
  });
  const layout = {
    ...emptyWorkspace(),
    root: placeSideBySide(groups),
    activeGroupId: groups[focusedPane]?.id,
    rightSidebarOpen: hasRightSidebar,
  };
  await mkdir(join(study, ".quillmarsh"), { recursive: true });
  await writeFile(join(study, ".quillmarsh/workspace.json"), JSON.stringify(layout));
}

/** Opens a folder from the first page, whatever was open before. */
export async function pickStudy(page: Page, study: string): Promise<void> {
  await page.getByRole("button", { name: "Begin a new study", disabled: false }).waitFor();
  await page.keyboard.press("ControlOrMeta+o");
  await chooseInDialog(page, study);
}

function placeSideBySide([first = emptyTabGroup(), ...others]: PaneNode[]): PaneNode {
  if (others.length === 0) return first;
  const children: [PaneNode, PaneNode] = [first, placeSideBySide(others)];
  return { kind: "split", id: newPaneId(), direction: "horizontal", children, sizes: [0.5, 0.5] };
}
