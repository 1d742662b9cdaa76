import { Store } from "../../stores/store";

/** How often the sections of the left column's panels were closed all at once, and how often opened. */
export const collapsing = new Store({ collapseGeneration: 0, expandGeneration: 0 });

/** Opens them all when they were closed last, else closes them. */
export function toggleCollapseAll(): void {
  const { collapseGeneration, expandGeneration } = collapsing.getState();
  collapsing.setState(
    collapseGeneration > expandGeneration
      ? { collapseGeneration, expandGeneration: expandGeneration + 1 }
      : { collapseGeneration: collapseGeneration + 1, expandGeneration },
  );
}
