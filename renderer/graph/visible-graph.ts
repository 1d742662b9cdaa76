import { foldLetters } from "../../shared/fold-letters";
import type { GraphControlSettings } from "../../shared/graph";
import {
  filterGraph,
  type GraphData,
  type GraphNode,
  localGraphPaths,
  nodeMatchesAnyFolder,
} from "../notes/graph-data";

/**
 * What the filters leave of a graph; the graph itself when they leave all of it. The current note is
 * the centre of the local graph.
 */
export function chooseVisibleGraph(
  data: GraphData,
  settings: GraphControlSettings,
  currentFilePath: string | null,
): GraphData {
  const { scope, depth, direction, selectedTags, selectedFolders, hideOrphans } = settings;
  const center = scope === "local" ? currentFilePath : null;
  const hidden = new Set(settings.hiddenIds);
  const query = foldLetters(settings.query.trim());

  let nodes = data.nodes;
  const keep = (isKept: (node: GraphNode) => boolean) => {
    nodes = nodes.filter(isKept);
  };
  if (center !== null) {
    const near = localGraphPaths(data, center, depth, direction);
    keep(({ id }) => near.has(id));
  }
  if (selectedTags.length > 0) keep(({ tags }) => tags.some((tag) => selectedTags.includes(tag)));
  if (selectedFolders.length > 0) keep(({ id }) => nodeMatchesAnyFolder(id, selectedFolders));
  if (hideOrphans) keep(({ degree }) => degree > 0);
  if (hidden.size > 0) keep(({ id }) => !hidden.has(id));
  if (query !== "") keep((node) => node.id === center || matchesQuery(node, query));

  if (nodes.length === data.nodes.length) return data;
  return filterGraph(data, new Set(nodes.map(({ id }) => id)));
}

function matchesQuery({ name, topic = "", tags }: GraphNode, query: string): boolean {
  return [name, topic, ...tags].some((text) => foldLetters(text).includes(query));
}
