import { afterEach, expect, test, vi } from "vitest";
import { DEFAULT_FORCE_SETTINGS } from "../../../shared/graph";
import type { GraphWorkerEvent, GraphWorkerRequest, NodePosition } from "./messages";

const AREA = { width: 800, height: 600, forces: DEFAULT_FORCE_SETTINGS };
const node = (id: string) => ({ id, degree: 1, name: id });

/** The script as the browser runs it. Its clock runs through at once when the test says so. */
async function startWorker() {
  vi.useFakeTimers();
  vi.resetModules();
  const events: GraphWorkerEvent[] = [];
  const listeners: ((event: { data: GraphWorkerRequest }) => void)[] = [];
  vi.stubGlobal("postMessage", (event: GraphWorkerEvent) => events.push(event));
  vi.stubGlobal("addEventListener", (_type: string, listener: (typeof listeners)[0]) => {
    listeners.push(listener);
  });
  await import("./worker");
  const ask = (data: GraphWorkerRequest) => {
    for (const listener of listeners) listener({ data });
  };
  /** The positions by id once all has come to rest. */
  function settle(): Map<string, NodePosition> {
    events.length = 0;
    vi.runAllTimers();
    expect(events.at(-1)).toEqual({ type: "end" });
    const last = events.at(-2);
    return new Map(last?.type === "tick" ? last.positions.map((place) => [place.id, place]) : []);
  }
  return { events, ask, settle };
}

function apart(a: NodePosition | undefined, b: NodePosition | undefined): number {
  return a && b ? Math.hypot(a.x - b.x, a.y - b.y) : Number.NaN;
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("an empty graph is settled at once", async () => {
  const { events, ask } = await startWorker();
  ask({ type: "init", nodes: [], edges: [], ...AREA });
  expect(events).toEqual([{ type: "tick", positions: [] }, { type: "end" }]);
});

test("links draw notes together, and those to nowhere are left out", async () => {
  const { ask, settle } = await startWorker();
  const edges = ["b", "a", "gone"].map((target) => ({ source: "a", target }));
  const forces = { ...DEFAULT_FORCE_SETTINGS, linkDistance: 40 };
  ask({ type: "init", nodes: ["a", "b", "c"].map(node), edges, ...AREA, forces });
  const places = settle();
  expect(Array.from(places.keys())).toEqual(["a", "b", "c"]);
  const [a, b, c] = places.values();
  expect(apart(a, b)).toBeLessThan(apart(a, c));
});

test("each note begins where it stood, and goes from there towards what it is linked to now", async () => {
  const { events, ask, settle } = await startWorker();
  const nodes = ["a", "b", "c", "d"].map(node);
  const edges = [{ source: "a", target: "b" }];
  ask({ type: "init", nodes, edges, ...AREA });
  const before = settle();
  const known = nodes.map((node) => ({ ...node, place: before.get(node.id) }));
  ask({
    type: "init",
    nodes: known.toReversed(), // a new graph would unfold in another way
    edges: [...edges, { source: "c", target: "d" }],
    ...AREA,
  });
  const after = settle();
  const [first] = events;
  const firstPlaces = first?.type === "tick" ? first.positions : [];
  expect(firstPlaces.map((place) => apart(place, before.get(place.id)) < 20)).toEqual(
    nodes.map(() => true),
  );
  expect(apart(after.get("c"), after.get("d"))).toBeLessThan(
    apart(before.get("c"), before.get("d")) - 50,
  );
});

test("a held note stays, whatever the others do, until it is let go", async () => {
  const { ask, settle } = await startWorker();
  ask({
    type: "init",
    nodes: ["a", "b"].map(node),
    edges: [{ source: "a", target: "b" }],
    ...AREA,
  });
  ask({ type: "pin", id: "a", x: 10, y: 20 });
  ask({ type: "pin", id: "unknown" });
  const held = { id: "a", x: 10, y: 20 };
  expect(settle().get("a")).toEqual(held);

  ask({ type: "forces", ...DEFAULT_FORCE_SETTINGS, linkDistance: 400 });
  ask({ type: "drag-start", id: "b" });
  ask({ type: "drag", id: "b", x: 500, y: 500 });
  vi.advanceTimersByTime(100);
  ask({ type: "drag-end", id: "b" });
  const places = settle();
  expect(places.get("a")).toEqual(held);
  expect(places.get("b")).not.toEqual({ id: "b", x: 500, y: 500 });

  ask({ type: "unpin", id: "a" });
  expect(settle().get("a")).not.toEqual(held);
});

test("the graph gathers round the middle of the new size", async () => {
  const { ask, settle } = await startWorker();
  ask({ type: "init", nodes: [node("a")], edges: [], ...AREA });
  const before = settle().get("a") as NodePosition;
  ask({ type: "resize", width: 1600, height: 600 });
  expect(settle().get("a")?.x).toBeGreaterThan(before.x + 50);
});
