import type { INode } from "markmap-common";
import type { Markmap } from "markmap-view";

/** Round what is brought into view, in px. */
export const VIEW_MARGIN = { left: 24, right: 24, top: 24, bottom: 24 };
const GLOW_MS = 1500;

/** Brings the heading that stands in a line of the map's text into view, and has it glow for a moment. */
export async function showHeading(map: Markmap, line: number): Promise<void> {
  const branch = map.state.data ? findBranch(map.state.data, line) : [];
  const heading = branch.pop();
  if (!heading) return;
  const folded = branch.filter(({ payload }) => payload?.fold);
  for (const node of folded) node.payload = { ...node.payload, fold: 0 };
  if (folded.length > 0) await map.renderData();
  void map.ensureVisible(heading, VIEW_MARGIN);
  const drawn = map.g.selectAll<SVGGElement, INode>(".markmap-node");
  const label = drawn.filter((node) => node === heading).select("foreignObject > div > div");
  const glow = { backgroundColor: ["var(--color-codex-selection)", "transparent"] };
  (label.node() as HTMLElement | null)?.animate(glow, GLOW_MS);
}

/** The nodes from the root to a heading; none when it isn't there. */
function findBranch(node: INode, line: number): INode[] {
  if (node.payload?.line === line) return [node];
  for (const child of node.children) {
    const branch = findBranch(child, line);
    if (branch.length > 0) return [node, ...branch];
  }
  return [];
}
