import { Store } from "../stores/store";

/** How the map lies in its pane. Its centre is drawn at the pane's, moved by `tx` and `ty` px. */
export interface MapView {
  scale: number;
  tx: number;
  ty: number;
}

interface ScreenPoint {
  x: number;
  y: number;
}

const MIN_SCALE = 0.25;
const MAX_SCALE = 6;
/** How much one unit of a wheel's turn enlarges, and one event of it at the most. */
const WHEEL_SENSITIVITY = 0.0008;
const WHEEL_STEP_CAP = 0.07;
const BUTTON_ZOOM_RATIO = 1.22;
const ZOOM_ANIM_MS = 240;
/** A press that travels farther, in px, is a drag and no click. */
const CLICK_SLOP_PX = 4;

const FITTED: MapView = { scale: 1, tx: 0, ty: 0 };

/** Where the map of one pane stands, and what moves it. */
export class MapCamera extends Store<MapView> {
  #drag: { from: ScreenPoint; view: MapView } | null = null;
  #frame = 0;

  constructor() {
    super(FITTED);
  }

  startDrag(from: ScreenPoint): void {
    this.stop();
    this.#drag = { from, view: this.getState() };
  }

  /** Moves the map along with the pointer. Tells whether the press is a drag by now. */
  dragTo({ x, y }: ScreenPoint): boolean {
    if (!this.#drag) return false;
    const { from, view } = this.#drag;
    this.setState({ ...view, tx: view.tx + x - from.x, ty: view.ty + y - from.y });
    return Math.hypot(x - from.x, y - from.y) > CLICK_SLOP_PX;
  }

  endDrag = (): void => {
    this.#drag = null;
  };

  /** Moves the map by so many px. */
  moveBy(x: number, y: number): void {
    this.stop();
    const { scale, tx, ty } = this.getState();
    this.setState({ scale, tx: tx + x, ty: ty + y });
  }

  /** Zooms about a point, given from the pane's centre, by as much as a wheel has turned. */
  zoomByWheel(deltaY: number, point: ScreenPoint): void {
    this.stop();
    this.setState(zoomByWheel(this.getState(), deltaY, point));
  }

  zoomIn = (): void => this.#zoomTo(this.getState().scale * BUTTON_ZOOM_RATIO);

  zoomOut = (): void => this.#zoomTo(this.getState().scale / BUTTON_ZOOM_RATIO);

  fitToScreen = (): void => this.animateTo(FITTED);

  animateTo(target: MapView): void {
    this.stop();
    let start: { time: number; view: MapView } | null = null;
    const draw = (time: number) => {
      start ??= { time, view: this.getState() };
      const progress = Math.min(1, (time - start.time) / ZOOM_ANIM_MS);
      this.setState(progress < 1 ? between(start.view, target, ease(progress)) : target);
      if (progress < 1) this.#frame = requestAnimationFrame(draw);
    };
    this.#frame = requestAnimationFrame(draw);
  }

  /** Ends a running animation where it stands. */
  stop = (): void => cancelAnimationFrame(this.#frame);

  #zoomTo(scale: number): void {
    this.animateTo({ ...this.getState(), scale: limitScale(scale) });
  }
}

/** The point of the map that lies under `point` stays there. */
function zoomByWheel(view: MapView, deltaY: number, point: ScreenPoint): MapView {
  const step = Math.max(-WHEEL_STEP_CAP, Math.min(-deltaY * WHEEL_SENSITIVITY, WHEEL_STEP_CAP));
  const scale = limitScale(view.scale * (1 + step));
  const ratio = scale / view.scale;
  return {
    scale,
    tx: point.x - (point.x - view.tx) * ratio,
    ty: point.y - (point.y - view.ty) * ratio,
  };
}

function limitScale(scale: number): number {
  return Math.max(MIN_SCALE, Math.min(scale, MAX_SCALE));
}

function between(from: MapView, to: MapView, share: number): MapView {
  const mix = (from: number, to: number) => from + (to - from) * share;
  return {
    scale: mix(from.scale, to.scale),
    tx: mix(from.tx, to.tx),
    ty: mix(from.ty, to.ty),
  };
}

/** Slow at both ends. */
function ease(progress: number): number {
  return progress < 0.5 ? 4 * progress ** 3 : 1 - (2 - 2 * progress) ** 3 / 2;
}
