import type { NavHistoryEntry, TabGroup, TabPath } from "../../shared/workspace";

const HISTORY_CAP = 20;

/** Appends an entry; the oldest goes when there are too many. */
function pushCapped(list: NavHistoryEntry[] = [], entry?: NavHistoryEntry): NavHistoryEntry[] {
  return entry ? [...list, entry].slice(-HISTORY_CAP) : list;
}

/** Shows a path in the group and remembers where it was; what lay ahead is forgotten. */
export function navigateTo(group: TabGroup, to: TabPath, from?: NavHistoryEntry): TabGroup {
  const { pendingRestore: _, ...rest } = group;
  const back = pushCapped(group.history?.back, placeLeft(group, from));
  return { ...rest, ...show(group, to), history: { back, forward: [] } };
}

/** Goes to the newest entry in one direction. Its caret and scroll wait to be applied. */
export function navigate(
  group: TabGroup,
  direction: "back" | "forward",
  from?: NavHistoryEntry,
): TabGroup {
  const target = group.history?.[direction].at(-1);
  if (!group.history || !target) return group;
  const opposite = direction === "back" ? "forward" : "back";
  const history = {
    ...group.history,
    [direction]: group.history[direction].slice(0, -1),
    [opposite]: pushCapped(group.history[opposite], placeLeft(group, from)),
  };
  return { ...group, ...show(group, target.path), history, pendingRestore: target };
}

export function clearPendingRestore(group: TabGroup): TabGroup {
  if (!group.pendingRestore) return group;
  const { pendingRestore: _, ...rest } = group;
  return rest;
}

/** Who leaves a note before its text has come was still on the way to the place remembered in it. */
function placeLeft(
  { pendingRestore }: TabGroup,
  from?: NavHistoryEntry,
): NavHistoryEntry | undefined {
  return pendingRestore?.path === from?.path ? pendingRestore : from;
}

function show({ tabs }: TabGroup, path: TabPath): Pick<TabGroup, "tabs" | "activeTab"> {
  return { tabs: tabs.includes(path) ? tabs : [...tabs, path], activeTab: path };
}
