import type { GraphControlsPatch, GraphViewState } from "../../shared/graph";
import { onMessage } from "../frame/ipc";
import { broadcast } from "../frame/windows";

/** The requests of all kinds are counted together, so that no two are alike. */
let nonceSeq = 0;
let cachedViewState: GraphViewState | null = null;

export function registerGraphViewHandlers(): void {
  onMessage("graph:view-state-pushed", (_sender, state) => {
    if (typeof state === "object" && state !== null) cachedViewState = state;
  });
}

/** Moves the graph to a note. */
export function broadcastGraphFocus(absolutePath: string): void {
  broadcast("graph:focus", { absolutePath, nonce: ++nonceSeq });
}

export function broadcastGraphApplyControls(patch: GraphControlsPatch): void {
  broadcast("graph:apply-controls", { patch, nonce: ++nonceSeq });
}

/** Makes the graph show all of itself. */
export function broadcastGraphFit(): void {
  broadcast("graph:fit", { nonce: ++nonceSeq });
}

/** How the graph was last set, whether or not it still shows; `null` when it never did. */
export function getGraphViewState(): GraphViewState | null {
  return cachedViewState;
}
