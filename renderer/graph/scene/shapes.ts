import type { Disc, Line } from "./discs";
import { beginPicture, EDGE_ALPHA, paintDiscs, paintLines, type View } from "./paint";

/** Draws the lines and discs of a graph on a canvas of its own. */
export interface Shapes {
  canvas: HTMLCanvasElement;
  setGraph(discs: readonly Disc[], lines: readonly Line[]): void;
  draw(view: View, look: { edgeColor: number; arrows: boolean }): void;
  destroy(): void;
}

/**
 * With a graphics card by WebGL. Without one that would be drawn in software, which takes many times
 * as long as a plain canvas.
 */
export async function createShapes(): Promise<Shapes> {
  if (!hasGraphicsCard()) return createPlainShapes();
  try {
    const { createGpuShapes } = await import("./gpu-shapes");
    return await createGpuShapes();
  } catch (error) {
    console.error("[graph]", error);
    return createPlainShapes();
  }
}

/** What draws WebGL where there is no card calls itself by one of these. */
const SOFTWARE_RE = /SwiftShader|llvmpipe|softpipe|Basic Render/i;

function hasGraphicsCard(): boolean {
  const gl = document.createElement("canvas").getContext("webgl2");
  if (!gl) return false;
  const info = gl.getExtension("WEBGL_debug_renderer_info");
  const name = info && gl.getParameter(info.UNMASKED_RENDERER_WEBGL);
  gl.getExtension("WEBGL_lose_context")?.loseContext(); // a page has a few of them only
  return !SOFTWARE_RE.test(String(name));
}

function createPlainShapes(): Shapes {
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d") as CanvasRenderingContext2D;
  let discs: readonly Disc[] = [];
  let lines: readonly Line[] = [];
  return {
    canvas,
    setGraph(newDiscs, newLines) {
      discs = newDiscs;
      lines = newLines;
    },
    draw(view, { edgeColor, arrows }) {
      beginPicture(context, view);
      const style = { color: edgeColor, width: 1, alpha: EDGE_ALPHA, arrows };
      paintLines(context, lines, style, view);
      paintDiscs(context, discs, view);
    },
    destroy() {},
  };
}
