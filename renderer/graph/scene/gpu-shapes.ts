import "pixi.js/unsafe-eval"; // the page's policy allows no code made from texts
import "pixi.js/mesh";
import "pixi.js/particle-container";
import {
  Container,
  Mesh,
  MeshGeometry,
  Particle,
  ParticleContainer,
  Texture,
  WebGLRenderer,
} from "pixi.js";
import type { Disc, Line } from "./discs";
import { makeLineCorners, writeLineCorners } from "./line-mesh";
import { EDGE_ALPHA, NODE_ALPHA } from "./paint";
import type { Shapes } from "./shapes";

/** In px of the circle that all discs are made from: sharp for a large one at the greatest zoom. */
const CIRCLE_RADIUS = 256;

/** Draws by WebGL: the lines are one mesh, and the discs copies of one circle. */
export async function createGpuShapes(): Promise<Shapes> {
  const canvas = document.createElement("canvas");
  const renderer = new WebGLRenderer();
  await renderer.init({
    canvas,
    backgroundAlpha: 0,
    antialias: true,
    skipExtensionImports: true, // what is needed stands above
  });
  const circle = makeCircle();
  const world = new Container();
  let discs: readonly Disc[] = [];
  let lines: readonly Line[] = [];
  let particles: Particle[] = [];
  let mesh: Mesh<MeshGeometry> | null = null;

  function clear(): void {
    mesh?.geometry.destroy(true);
    for (const layer of world.removeChildren()) layer.destroy();
    mesh = null;
  }

  return {
    canvas,

    setGraph(newDiscs, newLines) {
      discs = newDiscs;
      lines = newLines;
      clear();
      if (lines.length > 0) {
        const geometry = new MeshGeometry(makeLineCorners(lines.length));
        mesh = new Mesh({ geometry, texture: Texture.WHITE });
        mesh.alpha = EDGE_ALPHA;
        world.addChild(mesh);
      }
      particles = discs.map(
        () => new Particle({ texture: circle, anchorX: 0.5, anchorY: 0.5, alpha: NODE_ALPHA }),
      );
      const dynamicProperties = { position: true, vertex: true, color: true };
      const layer = new ParticleContainer({ texture: circle, particles, dynamicProperties });
      layer.update(); // those given at the start aren't counted as new
      world.addChild(layer);
    },

    draw(view, { edgeColor, arrows }) {
      const { camera, size, density } = view;
      renderer.resize(size.width, size.height, density);
      world.pivot.copyFrom(camera.pivot);
      world.position.copyFrom(camera.position);
      world.scale.set(camera.zoom);
      for (const [i, { x, y, radius, color }] of discs.entries()) {
        const particle = particles[i] as Particle;
        particle.x = x;
        particle.y = y;
        particle.scaleX = radius / CIRCLE_RADIUS;
        particle.scaleY = radius / CIRCLE_RADIUS;
        particle.tint = color;
      }
      if (mesh) {
        mesh.tint = edgeColor;
        writeLineCorners(mesh.geometry.positions, lines, view, arrows);
        mesh.geometry.getBuffer("aPosition").update();
      }
      renderer.render(world);
    },

    destroy() {
      clear();
      circle.destroy(true);
      renderer.destroy();
    },
  };
}

function makeCircle(): Texture {
  const canvas = document.createElement("canvas");
  canvas.width = 2 * CIRCLE_RADIUS;
  canvas.height = 2 * CIRCLE_RADIUS;
  const context = canvas.getContext("2d") as CanvasRenderingContext2D;
  context.fillStyle = "white";
  context.arc(CIRCLE_RADIUS, CIRCLE_RADIUS, CIRCLE_RADIUS, 0, 2 * Math.PI);
  context.fill();
  const texture = Texture.from(canvas, true);
  texture.source.autoGenerateMipmaps = true; // most discs are a hundred times smaller
  return texture;
}
