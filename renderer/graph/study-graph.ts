import type { NoteIndex } from "../../shared/links/note-index";
import type { LinkIndex } from "../../shared/links/records";
import { buildGraphData, type GraphData, keepEqualGraph } from "../notes/graph-data";
import type { TopicMembership } from "../notes/topics";
import type { Store } from "../stores/store";

type Readable<State> = Pick<Store<State>, "getState" | "subscribe">;

/** The notes of the open study and their links; `null` until both are known. */
export type StudyGraph = Readable<GraphData | null>;

interface Notes {
  noteIndex: NoteIndex | null;
  topicMembership: TopicMembership;
}

/**
 * Worked out when somebody asks for it, so that a save costs nothing while no graph shows. As long as
 * it says the same it stays the same object, and the layout goes on.
 */
export function createStudyGraph(
  notes: Readable<Notes>,
  linkIndex: Readable<Pick<LinkIndex, "fileMeta"> | null>,
): StudyGraph {
  let sources: unknown[] = [];
  let graph: GraphData | null = null;
  return {
    getState() {
      const { noteIndex, topicMembership } = notes.getState();
      const links = linkIndex.getState();
      const now = [noteIndex?.files, topicMembership, links];
      if (now.some((source, i) => source !== sources[i])) {
        sources = now;
        const built = noteIndex && links && buildGraphData(noteIndex.files, links, topicMembership);
        graph = built && keepEqualGraph(graph, built);
      }
      return graph;
    },
    subscribe(listener) {
      const endings = [notes.subscribe(listener), linkIndex.subscribe(listener)];
      return () => {
        for (const end of endings) end();
      };
    },
  };
}
