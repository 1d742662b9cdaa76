/*
 * Runs the graph handlers against their module's own state, a request counter and a cached view
 * state, which nothing here resets between tests. A test that broadcast before the first one would
 * shift its nonces, which start at 1.
 */
import { expect, test, vi } from "vitest";
import { allHandlersReady, takeMessage } from "../frame/ipc";
import { broadcast, type ConnectedPage } from "../frame/windows";
import {
  broadcastGraphApplyControls,
  broadcastGraphFit,
  broadcastGraphFocus,
  getGraphViewState,
  registerGraphViewHandlers,
} from "./handlers";

// The real `broadcast` still runs; the spy records its calls.
vi.mock("../frame/windows", { spy: true });

test("counts its requests to the graph together", () => {
  broadcastGraphFocus("/study/Ruth.md");
  broadcastGraphFit();
  broadcastGraphFocus("/study/Ruth.md");
  broadcastGraphApplyControls({ depth: 2 });
  expect(vi.mocked(broadcast).mock.calls).toEqual([
    ["graph:focus", { absolutePath: "/study/Ruth.md", nonce: 1 }],
    ["graph:fit", { nonce: 2 }],
    ["graph:focus", { absolutePath: "/study/Ruth.md", nonce: 3 }],
    ["graph:apply-controls", { patch: { depth: 2 }, nonce: 4 }],
  ]);
});

test("keeps the last view state that the window pushed", async () => {
  registerGraphViewHandlers();
  allHandlersReady();
  const push = (state: unknown) =>
    takeMessage({} as ConnectedPage, "graph:view-state-pushed", [state]);
  expect(getGraphViewState()).toBeNull();
  // The last three are ignored, `null` by a check of its own since its `typeof` is "object" too.
  for (const state of [{ isMounted: true }, { isMounted: false }, null, 7, "text"])
    await push(state);
  expect(getGraphViewState()).toEqual({ isMounted: false });
});
