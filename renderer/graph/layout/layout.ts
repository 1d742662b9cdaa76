import type { ForceCenter, ForceLink, Simulation } from "d3-force";
import { DEFAULT_FORCE_SETTINGS, type GraphForces } from "../../../shared/graph";
import { mergeForces } from "../controls";
import type { GraphWorkerEvent, GraphWorkerRequest } from "./messages";
import { collideRadiusFor } from "./node-size";
import { createSimulation, forceCharge, type LayoutNode } from "./simulation";

type InitRequest = Extract<GraphWorkerRequest, { type: "init" }>;

/** Lays a graph out, step by step, and tells `send` of each. Answers what the window asks of it. */
export function createLayout(
  send: (event: GraphWorkerEvent) => void,
): (request: GraphWorkerRequest) => void {
  let simulation: Simulation<LayoutNode, undefined> | null = null;
  let nodes = new Map<string, LayoutNode>();
  let forces: GraphForces = DEFAULT_FORCE_SETTINGS;

  function sendPositions(): void {
    const positions = Array.from(nodes.values(), ({ id, x = 0, y = 0 }) => ({ id, x, y }));
    send({ type: "tick", positions });
  }

  function end(): void {
    sendPositions();
    send({ type: "end" });
  }

  function rebuild({ nodes: wanted, edges, width, height }: InitRequest): void {
    simulation?.stop();
    simulation = null;
    nodes = new Map(
      wanted.map(({ id, degree, name, radius = 0, place }, i) => [
        id,
        {
          id,
          degree,
          radius: collideRadiusFor(degree, name, radius),
          ...(place ?? startingPlace(i, width, height)),
        },
      ]),
    );
    if (nodes.size === 0) {
      end();
      return;
    }
    const links = edges.filter(
      ({ source, target }) => source !== target && nodes.has(source) && nodes.has(target),
    );
    simulation = createSimulation(Array.from(nodes.values()), links, { width, height }, forces)
      .on("tick", sendPositions)
      .on("end", end)
      .restart();
  }

  /** Lets the nodes move on, at least so freely. */
  function warm(alpha: number): void {
    simulation?.alpha(Math.max(simulation.alpha(), alpha)).restart();
  }

  return (request) => {
    switch (request.type) {
      case "init":
        forces = mergeForces(forces, request.forces);
        rebuild(request);
        break;
      case "forces": {
        forces = mergeForces(forces, request);
        if (!simulation) break;
        const link =
          simulation.force<ForceLink<LayoutNode, { source: string; target: string }>>("link");
        link?.distance(forces.linkDistance).strength(forces.linkStrength);
        simulation.force<ForceCenter<LayoutNode>>("center")?.strength(forces.centerStrength);
        simulation.force("charge", forceCharge(forces)).alphaTarget(0);
        warm(0.4);
        break;
      }
      case "resize": {
        const center = simulation?.force<ForceCenter<LayoutNode>>("center");
        center?.x(request.width / 2).y(request.height / 2);
        warm(0.3);
        break;
      }
      default: {
        const node = nodes.get(request.id);
        if (node) hold(node, request);
      }
    }
  };

  function hold(
    node: LayoutNode,
    request: Exclude<GraphWorkerRequest, { type: "init" | "forces" | "resize" }>,
  ): void {
    switch (request.type) {
      case "drag-start":
        simulation?.alphaTarget(0.3).restart();
        fix(node, node.x, node.y);
        break;
      case "drag":
        fix(node, request.x, request.y);
        break;
      case "drag-end":
        simulation?.alphaTarget(0);
        fix(node, null, null);
        break;
      case "pin":
        fix(node, request.x ?? node.x, request.y ?? node.y);
        simulation?.alphaTarget(0);
        warm(0.2);
        break;
      case "unpin":
        fix(node, null, null);
        simulation?.alphaTarget(0);
        warm(0.3);
        break;
    }
  }
}

function fix(node: LayoutNode, x: number | null | undefined, y: number | null | undefined): void {
  node.fx = x;
  node.fy = y;
}

const GOLDEN_ANGLE = Math.PI * (3 - Math.sqrt(5));

/** As seeds stand in a sunflower, in the middle of the view, so that the graph unfolds from there. */
function startingPlace(i: number, width: number, height: number): { x: number; y: number } {
  const distance = 10 * Math.sqrt(0.5 + i);
  const angle = i * GOLDEN_ANGLE;
  return {
    x: width / 2 + distance * Math.cos(angle),
    y: height / 2 + distance * Math.sin(angle),
  };
}
