import { Store } from "../../stores/store";

/** Whether the sections of the left column's panels were closed or opened all at once. */
export const collapsing = new Store({
  /** The last time it was closing. */
  allCollapsed: false,
  /** How often it was the one, and the other. */
  collapseGeneration: 0,
  expandGeneration: 0,
});

export function toggleCollapseAll(): void {
  const { allCollapsed, collapseGeneration, expandGeneration } = collapsing.getState();
  collapsing.setState({
    allCollapsed: !allCollapsed,
    collapseGeneration: collapseGeneration + (allCollapsed ? 0 : 1),
    expandGeneration: expandGeneration + (allCollapsed ? 1 : 0),
  });
}
