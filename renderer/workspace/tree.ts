import type { PaneNode, PaneSplit, TabGroup, TabPath } from "../../shared/workspace";
import { emptyTabGroup, newPaneId } from "../../shared/workspace";

/** Every group of a tree, left to right and top to bottom. */
export function walkGroups(root: PaneNode): TabGroup[] {
  return root.kind === "tabs" ? [root] : root.children.flatMap(walkGroups);
}

export function findGroup(root: PaneNode, id: string): TabGroup | null {
  return walkGroups(root).find((group) => group.id === id) ?? null;
}

export function findFirstGroup(root: PaneNode): TabGroup {
  return root.kind === "tabs" ? root : findFirstGroup(root.children[0]);
}

/** The paths open in some group. */
export function collectPaths(root: PaneNode): Set<TabPath> {
  return new Set(walkGroups(root).flatMap(({ tabs }) => tabs));
}

/** Passes every group through `update`. What it hands back untouched is shared with the old tree. */
export function mapGroups(root: PaneNode, update: (group: TabGroup) => TabGroup): PaneNode {
  if (root.kind === "tabs") return update(root);
  const [first, second] = root.children;
  return withChildren(root, mapGroups(first, update), mapGroups(second, update));
}

export function mapGroup(
  root: PaneNode,
  id: string,
  update: (group: TabGroup) => TabGroup,
): PaneNode {
  return mapGroups(root, (group) => (group.id === id ? update(group) : group));
}

/** Sets a split's shares; they are brought to the sum of 1. */
export function resizeSplit(root: PaneNode, id: string, [a, b]: [number, number]): PaneNode {
  if (root.kind === "tabs") return root;
  if (root.id === id) {
    const sum = a + b || 1;
    const sizes: PaneSplit["sizes"] = [a / sum, b / sum];
    return sizes.every((size, i) => size === root.sizes[i]) ? root : { ...root, sizes };
  }
  const [first, second] = root.children;
  return withChildren(root, resizeSplit(first, id, [a, b]), resizeSplit(second, id, [a, b]));
}

/** Puts a new group behind the one named, in the given direction, and tells its id. */
export function splitGroup(
  root: PaneNode,
  id: string,
  direction: PaneSplit["direction"],
  newTabPath?: TabPath,
): { root: PaneNode; newGroupId: string } {
  const newGroup: TabGroup = emptyTabGroup();
  if (newTabPath !== undefined) {
    newGroup.tabs = [newTabPath];
    newGroup.activeTab = newTabPath;
  }
  const split = (node: PaneNode): PaneNode => {
    if (node.kind === "split") {
      return withChildren(node, split(node.children[0]), split(node.children[1]));
    }
    if (node.id !== id) return node;
    const children: [PaneNode, PaneNode] = [node, newGroup];
    return { kind: "split", id: newPaneId(), direction, children, sizes: [0.5, 0.5] };
  };
  return { root: split(root), newGroupId: newGroup.id };
}

/**
 * Takes a group out of the tree; its sibling takes the place of their split. The fallback is the
 * group that gets the focus then. A group that is the whole tree gives way to a new empty one.
 */
export function removeGroupAndCollapse(
  root: PaneNode,
  id: string,
): { root: PaneNode; fallbackGroupId: string } {
  if (root.kind === "tabs") {
    const remaining = root.id === id ? emptyTabGroup() : root;
    return { root: remaining, fallbackGroupId: remaining.id };
  }
  const [first, second] = root.children;
  if (first.id === id) return { root: second, fallbackGroupId: findFirstGroup(second).id };
  if (second.id === id) return { root: first, fallbackGroupId: findFirstGroup(first).id };

  const inFirst = removeGroupAndCollapse(first, id);
  if (inFirst.root !== first) {
    return { ...inFirst, root: withChildren(root, inFirst.root, second) };
  }
  const inSecond = removeGroupAndCollapse(second, id);
  if (inSecond.root !== second) {
    return { ...inSecond, root: withChildren(root, first, inSecond.root) };
  }
  return { root, fallbackGroupId: findFirstGroup(root).id };
}

function withChildren(split: PaneSplit, first: PaneNode, second: PaneNode): PaneSplit {
  if (first === split.children[0] && second === split.children[1]) return split;
  return { ...split, children: [first, second] };
}
