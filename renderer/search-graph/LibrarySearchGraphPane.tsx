import { PaneMessage } from "../workspace/panes/PaneMessage";
import { LiveGraph } from "./LiveGraph";
import { isLibrarySearchTermNodeId, type LibrarySearchGraphData } from "./library-search-graph";

interface LibrarySearchGraphPaneProps {
  data: LibrarySearchGraphData | null;
  onOpenFile: (path: string) => void;
}

/** The notes that a search through the Library has found, with its words and their own links. */
export function LibrarySearchGraphPane({ data, onOpenFile }: LibrarySearchGraphPaneProps) {
  if (!data) {
    return (
      <PaneMessage>
        <em>Search an installed library resource to build a live graph here.</em>
      </PaneMessage>
    );
  }
  return (
    <LiveGraph
      data={data.graphData}
      caption="Live Library graph"
      query={data.query}
      summary={`Showing all ${data.resultCount} matching library notes`}
      onOpenNode={(id) => {
        if (!isLibrarySearchTermNodeId(id)) onOpenFile(id);
      }}
    />
  );
}
