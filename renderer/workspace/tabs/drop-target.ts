import type { PaneNode, TabPath } from "../../../shared/workspace";
import { findGroup } from "../tree";

/** What takes part in a drag: a tab of a group, or the group's whole strip. */
export type DragPart = { groupId: string; path?: TabPath };

interface Box {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export function tabDndId(groupId: string, path: TabPath): string {
  return `tab::${groupId}::${path}`;
}

export function groupDndId(groupId: string): string {
  return `group::${groupId}`;
}

/** `null` when the text names neither a tab nor a strip. */
export function parseDndId(id: unknown): DragPart | null {
  if (typeof id !== "string") return null;
  const [kind, groupId, ...path] = id.split("::");
  if (groupId === undefined) return null;
  if (kind === "group") return { groupId: id.slice("group::".length) };
  return kind === "tab" && path.length > 0 ? { groupId, path: path.join("::") } : null;
}

/**
 * Where a tab would land with the pointer here: the tab nearest to it, or the strip itself to the
 * right of its last tab. Outside every strip there is no target.
 */
export function findDropTarget(
  { x, y }: { x: number; y: number },
  boxes: ReadonlyMap<string, Box>,
): string | null {
  const parts = Array.from(boxes, ([id, box]) => ({ id, box, part: parseDndId(id) }));
  const strip = parts.find(
    ({ part, box }) =>
      part?.path === undefined &&
      x >= box.left &&
      x <= box.right &&
      y >= box.top &&
      y <= box.bottom,
  );
  if (!strip) return null;
  const tabs = parts
    .filter(({ part }) => part?.path !== undefined && part.groupId === strip.part?.groupId)
    .sort((a, b) => distance(a.box, x) - distance(b.box, x));
  const isBehindAll = tabs.every(({ box }) => x > box.right);
  return isBehindAll ? strip.id : (tabs[0]?.id ?? strip.id);
}

/** The move that a drop means, or `null` when it changes nothing. */
export function planDrop(
  root: PaneNode,
  dragged: unknown,
  target: unknown,
): { path: TabPath; fromGroupId: string; toGroupId: string; toIndex: number } | null {
  const from = parseDndId(dragged);
  const to = parseDndId(target);
  if (from?.path === undefined || !to) return null;
  const tabs = findGroup(root, to.groupId)?.tabs;
  const isThere = findGroup(root, from.groupId)?.tabs.includes(from.path);
  if (!tabs || !isThere) return null; // either may have gone while the tab was in the air

  const isOwnStrip = from.groupId === to.groupId;
  const end = isOwnStrip ? tabs.length - 1 : tabs.length;
  const toIndex = to.path === undefined ? end : tabs.indexOf(to.path);
  if (toIndex < 0 || (isOwnStrip && tabs[toIndex] === from.path)) return null;
  return { path: from.path, fromGroupId: from.groupId, toGroupId: to.groupId, toIndex };
}

/** How far x lies from the box; tabs that touch are told apart by their middles. */
function distance({ left, right }: Box, x: number): number {
  return Math.abs((left + right) / 2 - x) - (right - left) / 2;
}
