import { useMemo } from "react";
import { PaneMessage } from "../workspace/panes/PaneMessage";
import { type SearchGraphData, toGraphData } from "./bible-search-graph";
import { LiveGraph } from "./LiveGraph";

export interface BibleSearchGraphActions {
  /** Makes the notes about a verse, which is named by its node. */
  onOpenGraphVerse: (nodeId: string) => void;
  /** Makes a term's topic. */
  onOpenKeywordTopic: (nodeId: string) => void;
  onOpenNote: (path: string) => void;
  onOpenTopicOverview: (topicName: string) => void;
}

interface BibleSearchGraphPaneProps extends BibleSearchGraphActions {
  data: SearchGraphData | null;
}

/** The verses that a search has found, with its words, and the notes and topics that belong to them. */
export function BibleSearchGraphPane({ data, ...actions }: BibleSearchGraphPaneProps) {
  const converted = useMemo(() => data && toGraphData(data), [data]);
  if (!data || !converted) {
    return (
      <PaneMessage>
        <em>Search Scripture to build a live connection graph here.</em>
      </PaneMessage>
    );
  }
  function openNode(graphId: string): void {
    const node = converted?.nodesByGraphId.get(graphId);
    switch (node?.kind) {
      case "term":
        actions.onOpenKeywordTopic(node.id);
        break;
      case "verse":
        actions.onOpenGraphVerse(node.id);
        break;
      case "note":
        actions.onOpenNote(node.path);
        break;
      case "topic":
        actions.onOpenTopicOverview(node.topic);
        break;
    }
  }
  return (
    <LiveGraph
      data={converted.graphData}
      caption="Live Scripture graph"
      query={data.query}
      summary={`Showing all ${data.resultCount} matching verses`}
      onOpenNode={openNode}
    />
  );
}
