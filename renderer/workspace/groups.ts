import type { NavHistoryEntry, TabGroup, TabPath } from "../../shared/workspace";

/** Shows a path in the group, behind its other tabs if it is new there. */
export function openTab(group: TabGroup, path: TabPath): TabGroup {
  if (!group.tabs.includes(path)) return { ...group, tabs: [...group.tabs, path], activeTab: path };
  return group.activeTab === path ? group : { ...group, activeTab: path };
}

/** Closes a tab, pinned or not. Its right neighbour takes its place, else its left one. */
export function removeTab(group: TabGroup, path: TabPath): TabGroup {
  if (!group.tabs.includes(path)) return group;
  const tabs = group.tabs.filter((tab) => tab !== path);
  const activeTab = group.activeTab === path ? neighborTab(group.tabs, path) : group.activeTab;
  return withPinned({ ...group, tabs, activeTab }, (group.pinned ?? []).filter(isOther(path)));
}

/** Puts a tab at a place in the strip, from the same group or another, and shows it. */
export function placeTab(group: TabGroup, path: TabPath, toIndex: number): TabGroup {
  const others = group.tabs.filter(isOther(path));
  const index = Math.min(Math.max(toIndex, 0), others.length);
  if (group.activeTab === path && group.tabs.indexOf(path) === index) return group;
  return { ...group, tabs: others.toSpliced(index, 0, path), activeTab: path };
}

/** Pins or unpins a tab; pinned ones stand first. */
export function togglePinned(group: TabGroup, path: TabPath): TabGroup {
  if (!group.tabs.includes(path)) return group;
  const pinned = new Set(group.pinned);
  if (!pinned.delete(path)) pinned.add(path);
  const first = group.tabs.filter((tab) => pinned.has(tab));
  const others = group.tabs.filter((tab) => !pinned.has(tab));
  return withPinned({ ...group, tabs: [...first, ...others] }, first);
}

/** Passes every path that the group remembers through `rename`. Doubles become one tab. */
export function renamePaths(group: TabGroup, rename: (path: TabPath) => TabPath): TabGroup {
  if (rememberedPaths(group).every((path) => rename(path) === path)) return group;
  const { tabs, pinned, activeTab, history, pendingRestore } = group;
  const renameAll = (paths: TabPath[]) => Array.from(new Set(paths.map(rename)));
  const renameEntry = (entry: NavHistoryEntry) => ({ ...entry, path: rename(entry.path) });
  return {
    ...group,
    tabs: renameAll(tabs),
    activeTab: activeTab === null ? null : rename(activeTab),
    ...(pinned && { pinned: renameAll(pinned) }),
    ...(history && {
      history: {
        back: history.back.map(renameEntry),
        forward: history.forward.map(renameEntry),
      },
    }),
    ...(pendingRestore && { pendingRestore: renameEntry(pendingRestore) }),
  };
}

/** Drops the paths that are gone from tabs and history alike. */
export function forgetPaths(group: TabGroup, isGone: (path: TabPath) => boolean): TabGroup {
  if (!rememberedPaths(group).some(isGone)) return group;
  const { pendingRestore, history, ...rest } = group.tabs.filter(isGone).reduce(removeTab, group);
  const isKept = ({ path }: NavHistoryEntry) => !isGone(path);
  return {
    ...rest,
    ...(history && {
      history: { back: history.back.filter(isKept), forward: history.forward.filter(isKept) },
    }),
    ...(pendingRestore && isKept(pendingRestore) && { pendingRestore }),
  };
}

/** The tab that is shown when another goes. */
function neighborTab(tabs: TabPath[], removed: TabPath): TabPath | null {
  const index = tabs.indexOf(removed);
  return tabs[index + 1] ?? tabs[index - 1] ?? null;
}

function withPinned(group: TabGroup, pinned: TabPath[]): TabGroup {
  const { pinned: _, ...rest } = group;
  return pinned.length > 0 ? { ...rest, pinned } : rest;
}

/** The paths of its tabs and of its history. */
export function rememberedPaths({
  tabs,
  pinned = [],
  history,
  pendingRestore,
}: TabGroup): TabPath[] {
  const entries = [...(history?.back ?? []), ...(history?.forward ?? [])];
  if (pendingRestore) entries.push(pendingRestore);
  return [...tabs, ...pinned, ...entries.map(({ path }) => path)];
}

const isOther = (path: TabPath) => (tab: TabPath) => tab !== path;
