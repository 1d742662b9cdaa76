import type { Api } from "../../shared/bridge-contract";
import type {
  GraphControlSettings,
  GraphControlsPatch,
  GraphFocusRequest,
} from "../../shared/graph";
import { joinPath } from "../../shared/paths";
import { Store } from "../stores/store";

/** The graph in a tab, as the back end reaches it. */
export interface ReachableGraph {
  applyPatch(patch: GraphControlsPatch): void;
  fitToScreen(): void;
}

/**
 * Between the back end, whose assistant sees and sets the graph, and the tabs that show it. Without
 * one, changed settings and the note to show wait for the next.
 */
export class GraphRelay {
  /** The note to show, until a graph has turned to it. */
  readonly focusRequest = new Store<GraphFocusRequest | null>(null);
  #backEnd: Api["graph"];
  #getStudyPath: () => string | null;
  #graphs = new Set<ReachableGraph>();
  #waitingPatches: GraphControlsPatch[] = [];
  #controls: GraphControlSettings | null = null;

  constructor(backEnd: Api["graph"], getStudyPath: () => string | null) {
    this.#backEnd = backEnd;
    this.#getStudyPath = getStudyPath;
  }

  /** Hears the back end until the returned function is called. */
  follow = (): (() => void) => {
    const endings = [
      this.#backEnd.onFocus((request) => this.focusRequest.setState(request)),
      this.#backEnd.onFit(() => {
        for (const graph of this.#graphs) graph.fitToScreen();
      }),
      this.#backEnd.onApplyControls(({ patch }) => this.#takePatch(patch)),
    ];
    return () => {
      for (const end of endings) end();
    };
  };

  /** Makes a graph reachable, which first gets the patches that have waited. Returns the way to end it. */
  connect(graph: ReachableGraph): () => void {
    this.#graphs.add(graph);
    for (const patch of this.#waitingPatches.splice(0)) graph.applyPatch(patch);
    return () => {
      this.#graphs.delete(graph);
      if (this.#controls) this.tell(this.#controls);
    };
  }

  /** Tells the back end how the graph is set, and whether it still shows. */
  tell(controls: GraphControlSettings): void {
    this.#controls = controls;
    this.#backEnd.pushViewState({ isMounted: this.#graphs.size > 0, controls });
  }

  #takePatch(patch: GraphControlsPatch): void {
    const absolute = withAbsoluteFolders(patch, this.#getStudyPath());
    if (this.#graphs.size === 0) {
      const isReplaced = (waiting: GraphControlsPatch) =>
        patch?.areGroupsAdditions && waiting?.areGroupsAdditions;
      this.#waitingPatches = this.#waitingPatches.filter((waiting) => !isReplaced(waiting));
      this.#waitingPatches.push(absolute);
    }
    for (const graph of this.#graphs) graph.applyPatch(absolute);
  }
}

/** The assistant names folders as seen from the study. */
function withAbsoluteFolders(
  patch: GraphControlsPatch,
  studyPath: string | null,
): GraphControlsPatch {
  if (studyPath === null || !Array.isArray(patch?.selectedFolders)) return patch;
  const isAbsolute = (folder: string) => /^([\\/]|[A-Za-z]:)/.test(folder);
  const selectedFolders = patch.selectedFolders.map((folder) =>
    typeof folder !== "string" || isAbsolute(folder) ? folder : joinPath(studyPath, folder),
  );
  return { ...patch, selectedFolders };
}
