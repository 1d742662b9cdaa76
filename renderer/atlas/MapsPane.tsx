import {
  type CSSProperties,
  type FocusEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from "react";
import { useStore } from "../stores/store";
import biblicalWorldSvg from "./biblical-world.svg?raw";
import { EraPicker } from "./EraPicker";
import styles from "./MapsPane.module.css";
import { MapCamera } from "./map-camera";
import { PinLayer } from "./PinLayer";
import type { Place } from "./places";
import { useActiveAtlas } from "./useActiveAtlas";
import { ZoomPill } from "./ZoomPill";

const NONE: ReadonlySet<string> = new Set();

interface MapsPaneProps {
  /** Has to stay the same, or all pins are drawn anew. */
  onOpenPlace: (place: Place) => void;
  /** The ids of the places that have a note in the study. */
  placesWithNotes?: ReadonlySet<string>;
}

/** The atlas: the lands of the Bible with the places of one era, to be moved and enlarged. */
export function MapsPane({ onOpenPlace, placesWithNotes = NONE }: MapsPaneProps) {
  const [camera] = useState(() => new MapCamera());
  const [atlasId, setAtlasId] = useActiveAtlas();
  const paneRef = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const pane = paneRef.current;
    if (!pane) return;
    function zoom(event: WheelEvent): void {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault(); // else the whole page grows
      const { x, y } = middleOf(event.currentTarget as Element);
      camera.zoomByWheel(event.deltaY, { x: event.clientX - x, y: event.clientY - y });
    }
    pane.addEventListener("wheel", zoom, { passive: false }); // React's own couldn't prevent it
    return () => {
      pane.removeEventListener("wheel", zoom);
      camera.stop();
    };
  }, [camera]);

  function drag(event: PointerEvent): void {
    // Who chooses from a list lets the button go outside the page, which tells nobody.
    if (event.buttons === 0) camera.endDrag();
    const isDrag = camera.dragTo({ x: event.clientX, y: event.clientY });
    // Not before: the click would come here and not to what was pressed.
    if (isDrag) event.currentTarget.setPointerCapture(event.pointerId);
  }

  /** The keyboard also comes to places that lie outside the pane. */
  function showFocused({ currentTarget: pane, target }: FocusEvent): void {
    if (!target.matches("g:focus-visible") || isWithin(target, pane)) return;
    const [from, to] = [middleOf(target), middleOf(pane)];
    camera.moveBy(to.x - from.x, to.y - from.y);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has the buttons and the places
    <div
      ref={paneRef}
      className={styles.pane}
      data-theme="light" // parchment in both themes
      onPointerDown={({ button, clientX: x, clientY: y }) => {
        if (button === 0) camera.startDrag({ x, y });
      }}
      onPointerMove={drag}
      onPointerUp={camera.endDrag}
      onPointerCancel={camera.endDrag}
      onFocus={showFocused}
    >
      <EraPicker atlasId={atlasId} onChoose={setAtlasId} />
      <ZoomPill camera={camera} />
      <MapFigure camera={camera}>
        <div
          className={styles.land}
          // biome-ignore lint/security/noDangerouslySetInnerHtml: the picture is the program's own
          dangerouslySetInnerHTML={{ __html: biblicalWorldSvg }}
        />
        <PinLayer
          atlasId={atlasId}
          camera={camera}
          placesWithNotes={placesWithNotes}
          onOpenPlace={onOpenPlace}
        />
      </MapFigure>
    </div>
  );
}

/** After so long without a change the map is at rest. */
const REST_DELAY_MS = 200;

interface MapFigureProps {
  camera: MapCamera;
  /** Not drawn anew when the map moves. */
  children: ReactNode;
}

function MapFigure({ camera, children }: MapFigureProps) {
  const view = useStore(camera);
  const [restingView, setRestingView] = useState(view);
  useEffect(() => {
    const timer = setTimeout(() => setRestingView(view), REST_DELAY_MS);
    return () => clearTimeout(timer);
  }, [view]);
  const style = {
    transform: `translate(${view.tx}px, ${view.ty}px) scale(${view.scale})`,
    "--resting-scale": restingView.scale, // outlines keep their width
  };
  return (
    <div
      className={styles.figure}
      data-moving={view !== restingView || undefined}
      style={style as CSSProperties}
    >
      {children}
    </div>
  );
}

function middleOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

function isWithin(element: Element, other: Element): boolean {
  const inner = element.getBoundingClientRect();
  const outer = other.getBoundingClientRect();
  return (
    inner.left >= outer.left &&
    inner.right <= outer.right &&
    inner.top >= outer.top &&
    inner.bottom <= outer.bottom
  );
}
