import type { GraphColorGroup } from "../../shared/graph";
import { nameKey } from "../../shared/name-key";
import { toSlashes } from "../../shared/paths";
import type { GraphNode } from "./graph-data";

/** The colour of the first group that the node belongs to, or `null`. */
export function resolveGroupColor(
  node: GraphNode,
  groups: readonly GraphColorGroup[],
): number | null {
  return groups.find(({ query }) => matchGroupQuery(node, query))?.color ?? null;
}

/**
 * Whether a node fits a group's query, in any letter case: "tag:grace" and "topic:Faith" want the
 * whole name, "path:", "file:" and a query without such a word a part of it. An empty one fits none.
 */
export function matchGroupQuery(node: GraphNode, query: string): boolean {
  const wanted = nameKey(query.trim());
  const [, prefix, rest = ""] = /^(?:(tag|topic|path|file):)?(.*)$/s.exec(wanted) ?? [];
  const sought = (prefix === "tag" ? rest.replace(/^#/, "") : rest).trim();
  if (sought === "") return false;

  const { id, name, topic = "", tags } = node;
  const isIn = (text: string) => nameKey(text).includes(sought);
  const isInPath = nameKey(toSlashes(id)).includes(toSlashes(sought));
  switch (prefix) {
    case "tag":
      return tags.some((tag) => nameKey(tag) === sought);
    case "topic":
      return nameKey(topic) === sought;
    case "path":
      return isInPath;
    case "file":
      return isIn(name);
    default:
      return isInPath || [name, topic, ...tags].some(isIn);
  }
}
