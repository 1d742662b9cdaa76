import type { PaneNode, PaneSplit, TabGroup } from "../../../shared/workspace";

/** A part of the main column, in shares of its width and height. */
export interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface Placement {
  groups: { group: TabGroup; area: Area }[];
  /** Each split with the area that it divides. */
  splits: { split: PaneSplit; area: Area }[];
}

const WHOLE: Area = { left: 0, top: 0, width: 1, height: 1 };

/** Works out where every pane stands, so that none has to move in the page when the tree changes. */
export function placePanes(root: PaneNode, area = WHOLE): Placement {
  if (root.kind === "tabs") return { groups: [{ group: root, area }], splits: [] };
  const [first, second] = root.children.map((child, i) =>
    placePanes(child, areaOfChild(root, area, i)),
  ) as [Placement, Placement];
  return {
    groups: [...first.groups, ...second.groups],
    splits: [{ split: root, area }, ...first.splits, ...second.splits],
  };
}

function areaOfChild({ direction, sizes }: PaneSplit, area: Area, child: number): Area {
  const [first, second] = sizes;
  const start = child === 0 ? 0 : first;
  const share = child === 0 ? first : second;
  return direction === "horizontal"
    ? { ...area, left: area.left + area.width * start, width: area.width * share }
    : { ...area, top: area.top + area.height * start, height: area.height * share };
}
