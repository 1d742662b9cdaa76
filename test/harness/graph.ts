import type { Locator, Page } from "playwright-core";

export interface Place {
  x: number;
  y: number;
}

export function graphOf(page: Page): Locator {
  return page.getByRole("img", { name: "Graph:" });
}

/** Resolves when a graph of so many nodes has come to rest. */
export async function waitForGraph(page: Page, nodeCount: number): Promise<void> {
  const graph = page.getByRole("img", { name: `Graph: ${nodeCount} nodes` });
  await graph.and(page.locator('[aria-busy="false"]')).waitFor({ timeout: 50_000 });
  await page.waitForTimeout(300); // for its last picture
}

/**
 * Nodes are no elements: this moves a pointer over the whole graph and looks where it changes. One
 * place in each node, or several in a large one.
 */
export function findNodes(page: Page): Promise<Place[]> {
  return graphOf(page).evaluate((graph) => {
    const { left, top, width, height } = graph.getBoundingClientRect();
    const move = (x: number, y: number) => {
      graph.dispatchEvent(new PointerEvent("pointermove", { clientX: x, clientY: y }));
      return (graph as HTMLElement).style.cursor === "pointer";
    };
    const hits: { x: number; y: number }[][] = [];
    for (let y = top; y < top + height; y += 4) {
      for (let x = left; x < left + width; x += 4) {
        if (!move(x, y)) continue;
        const node = hits.find((others) => others.some((at) => Math.hypot(at.x - x, at.y - y) < 6));
        if (node) node.push({ x, y });
        else hits.push([{ x, y }]);
      }
    }
    move(left, top);
    return hits.map((places) => places[Math.floor(places.length / 2)] as { x: number; y: number });
  });
}
