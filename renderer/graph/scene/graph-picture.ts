import { hex6 } from "../../../shared/graph";
import { downloadFile } from "../../ui/download";
import { type Bounds, type Camera, LABEL_BASE_ALPHA, type Size, toCanvas } from "./camera";
import { type Disc, type DiscStyle, type Line, sizeDisc } from "./discs";
import styles from "./graph-picture.module.css";
import { Pacing } from "./pacing";
import {
  beginPicture,
  EDGE_ALPHA,
  type NameStyle,
  namesAtRest,
  paintDiscs,
  paintLines,
  paintMarks,
  paintNames,
  readableScale,
  type View,
} from "./paint";
import { PALETTES } from "./palettes";
import { createShapes, type Shapes } from "./shapes";

export interface SceneLook extends DiscStyle {
  theme: "dark" | "light";
  arrows: boolean;
  /** The node with the ring. */
  currentId: string | null;
}

/** What is to be seen at a moment. */
export interface PictureState {
  camera: Camera;
  size: Size;
  look: SceneLook;
  pinned: ReadonlySet<string>;
  hovered: Disc | null;
  /** Whether the discs have a place. */
  isPlaced: boolean;
}

const EDGE_ALPHA_HIGHLIGHTED = 0.9;
/** More neighbours than this would cover each other's names until none can be read. */
const MAX_COVERED_NAMES = 30;
/** Round the discs and names of an image, in px. */
const IMAGE_MARGIN = 32;
/** In px: larger ones take gigabytes of memory. */
const MAX_IMAGE_SIDE = 10_000;

/**
 * Draws a graph into its host. What is drawn lies in layers: a node under the pointer only dims the
 * lower ones, and nothing but its own neighbourhood is drawn anew.
 */
export class GraphPicture {
  readonly font: string;
  #read: () => PictureState;
  #moving = makeLayer(styles.moving);
  #ground = makeLayer(styles.ground);
  /** Lines and discs; `null` until it is known what draws them. */
  #shapes: Shapes | null = null;
  #graph: { discs: readonly Disc[]; lines: readonly Line[] } = { discs: [], lines: [] };
  #names = makeCanvas();
  #highlight = makeCanvas();
  #pacing = new Pacing({ draw: () => this.#draw(), shift: () => this.#shift() });
  /** What the picture on the screen was drawn with. */
  #drawn: Camera | null = null;
  #life = new AbortController();

  constructor(host: HTMLElement, read: () => PictureState) {
    this.font = getComputedStyle(host).fontFamily;
    this.#read = read;
    this.#ground.hidden = true;
    this.#ground.append(this.#names.canvas);
    this.#moving.append(this.#ground, this.#highlight.canvas);
    host.append(this.#moving);
    const { signal } = this.#life;
    // Names are drawn again once their typeface is there.
    document.fonts.addEventListener("loadingdone", () => this.changed(), { signal });
    void createShapes().then((shapes) => {
      if (signal.aborted) return shapes.destroy();
      this.#shapes = shapes;
      shapes.setGraph(this.#graph.discs, this.#graph.lines);
      this.#ground.prepend(shapes.canvas);
      // What the graphics card held may get lost, as when the machine has slept.
      shapes.canvas.addEventListener("webglcontextrestored", () => this.changed());
      this.changed();
    });
  }

  destroy(): void {
    this.#life.abort();
    this.#pacing.end();
    this.#shapes?.destroy();
    this.#moving.remove();
  }

  /** Takes another graph, which shows as soon as its discs have a place. */
  setGraph(discs: readonly Disc[], lines: readonly Line[]): void {
    this.#graph = { discs, lines };
    this.#shapes?.setGraph(discs, lines);
    this.changed();
  }

  changed(): void {
    this.#pacing.changed();
  }

  cameraMoved(): void {
    this.#pacing.moved();
  }

  /** Draws the node under the pointer with its neighbours above the others, which grow dim. */
  drawHighlight(): void {
    const { hovered, size, look, pinned } = this.#read();
    const { lines } = this.#graph;
    this.#ground.toggleAttribute("data-dim", hovered !== null);
    this.#highlight.canvas.hidden = hovered === null;
    if (!hovered || !this.#drawn) return;
    const view = { camera: this.#drawn, size, density: devicePixelRatio };
    const palette = PALETTES[look.theme];
    const ownLines = lines.filter(({ source, target }) => source === hovered || target === hovered);
    const neighbors = new Set(ownLines.flatMap(({ source, target }) => [source, target]));
    neighbors.delete(hovered);

    const context = this.#highlight;
    beginPicture(context, view);
    const alpha = EDGE_ALPHA_HIGHLIGHTED;
    const { arrows } = look;
    paintLines(context, ownLines, { color: palette.activeRing, width: 1.5, alpha, arrows }, view);
    paintDiscs(context, neighbors, view);
    paintDiscs(context, [hovered], view, palette.hover);
    this.#paintText(context, [...neighbors, hovered], { look, pinned }, view, {
      alpha: LABEL_BASE_ALPHA,
      scale: readableScale(view.camera),
      areApart: neighbors.size > MAX_COVERED_NAMES,
      wholeNameOf: hovered,
      halo: palette.background,
    });
  }

  /** Saves the whole graph as it shows, with what lies outside the window. The bounds are all that it takes. */
  async exportImage({ left, top, right, bottom }: Bounds): Promise<void> {
    const { camera, look, pinned, isPlaced } = this.#read();
    if (!isPlaced) return;
    const { discs, lines } = this.#graph;
    const { zoom } = camera;
    const size = {
      width: (right - left) * zoom + 2 * IMAGE_MARGIN,
      height: (bottom - top) * zoom + 2 * IMAGE_MARGIN,
    };
    const pivot = { x: left - IMAGE_MARGIN / zoom, y: top - IMAGE_MARGIN / zoom };
    const density = Math.min(devicePixelRatio, MAX_IMAGE_SIDE / Math.max(size.width, size.height));
    const view = { camera: { pivot, position: { x: 0, y: 0 }, zoom }, size, density };
    const palette = PALETTES[look.theme];
    const context = makeCanvas();
    beginPicture(context, view);
    context.fillStyle = hex6(palette.background); // the names have a halo of it
    context.fillRect(pivot.x, pivot.y, (size.width + 1) / zoom, (size.height + 1) / zoom);
    const style = { color: palette.edge, width: 1, alpha: EDGE_ALPHA };
    paintLines(context, lines, { ...style, arrows: look.arrows }, view);
    paintDiscs(context, discs, view);
    this.#paintAtRest(context, { look, pinned }, view);
    const image = await new Promise<Blob | null>((resolve) => context.canvas.toBlob(resolve));
    if (image) downloadFile(image, imageName(new Date()));
  }

  #draw(): void {
    const { camera, size, look, pinned, isPlaced } = this.#read();
    const { discs } = this.#graph;
    // The graph before stays until the next one's discs have a place.
    this.#ground.hidden = discs.length === 0 || (this.#ground.hidden && !isPlaced);
    if (!this.#shapes || !isPlaced) return;
    this.#drawn = camera;
    this.#moving.style.transform = "";
    for (const disc of discs) sizeDisc(disc, camera.zoom);
    const view = { camera, size, density: devicePixelRatio };
    this.#shapes.draw(view, { edgeColor: PALETTES[look.theme].edge, arrows: look.arrows });
    beginPicture(this.#names, view);
    this.#paintAtRest(this.#names, { look, pinned }, view);
    this.drawHighlight();
  }

  /** Moves the last picture to where the camera would see it now. */
  #shift(): void {
    if (!this.#drawn) return;
    const { camera } = this.#read();
    const { position, pivot, zoom } = this.#drawn;
    const { x, y } = toCanvas(camera, pivot);
    const scale = camera.zoom / zoom;
    const [dx, dy] = [x - position.x * scale, y - position.y * scale];
    this.#moving.style.transform = `translate(${dx}px, ${dy}px) scale(${scale})`;
  }

  /** Marks and names when no disc has the pointer. */
  #paintAtRest(
    context: CanvasRenderingContext2D,
    state: Pick<PictureState, "look" | "pinned">,
    view: View,
  ): void {
    const { discs } = this.#graph;
    const { camera } = view;
    const style = namesAtRest(discs.length, camera);
    const halo = PALETTES[state.look.theme].background;
    if (style.areApart) {
      this.#paintText(context, discs, state, view, { ...style, halo });
      return;
    }
    // What was searched for can be read among any number of verses.
    const words = discs.filter(({ node }) => node.labelInside);
    const others = words.length > 0 ? discs.filter(({ node }) => !node.labelInside) : discs;
    this.#paintText(context, others, state, view, style);
    this.#paintText(context, words, state, view, { ...namesAtRest(words.length, camera), halo });
  }

  #paintText(
    context: CanvasRenderingContext2D,
    discs: readonly Disc[],
    { look, pinned }: Pick<PictureState, "look" | "pinned">,
    view: View,
    style: Omit<NameStyle, "color" | "font">,
  ): void {
    const palette = PALETTES[look.theme];
    paintMarks(context, discs, { palette, currentId: look.currentId, pinned }, view);
    if (style.alpha === 0) return;
    paintNames(context, discs, view, { ...style, color: palette.label, font: this.font });
  }
}

/** Such as "graph-2025-01-31T09-05-07-042Z.png". */
function imageName(time: Date): string {
  return `graph-${time.toISOString().replace(/[:.]/g, "-")}.png`;
}

function makeLayer(className = ""): HTMLDivElement {
  const layer = document.createElement("div");
  layer.className = className;
  return layer;
}

function makeCanvas(): CanvasRenderingContext2D {
  return document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;
}
