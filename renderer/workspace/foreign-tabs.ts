import { isWithin } from "../../shared/paths";
import type { PersistedWorkspace } from "../../shared/study";
import type { TabPath } from "../../shared/workspace";
import { forgetPaths } from "./groups";
import { isCanvasPath, isFolderPath, isSpecialPath, parseFolderPath } from "./tab-paths";
import { mapGroups } from "./tree";

/**
 * A saved layout without what leads out of its study. The layout comes with the study, which may be a
 * stranger's, and would open any file of the machine.
 */
export function dropForeignTabs(layout: PersistedWorkspace, studyPath: string): PersistedWorkspace {
  const isForeign = (tab: TabPath) => namesFile(tab) && !isInside(studyPath, tab);
  const root = mapGroups(layout.root, (group) => {
    const kept = forgetPaths(group, isForeign);
    // The shown tab needn't be one of the tabs.
    return kept.activeTab !== null && isForeign(kept.activeTab)
      ? { ...kept, activeTab: kept.tabs[0] ?? null }
      : kept;
  });
  return { ...layout, root };
}

function namesFile(tab: TabPath): boolean {
  return !isSpecialPath(tab) || isCanvasPath(tab) || isFolderPath(tab);
}

function isInside(studyPath: string, tab: TabPath): boolean {
  const path = parseFolderPath(tab) ?? tab;
  return isWithin(studyPath, path) && !path.split(/[\\/]/).includes("..");
}
