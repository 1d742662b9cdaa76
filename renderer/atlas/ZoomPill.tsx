import { useRef } from "react";
import { usePartOf } from "../stores/store";
import { useIsUnderDock } from "../ui/dock-ground";
import type { MapCamera } from "./map-camera";
import styles from "./ZoomPill.module.css";

export function ZoomPill({ camera }: { camera: MapCamera }) {
  const percent = usePartOf(camera, ({ scale }) => Math.round(scale * 100));
  const placeRef = useRef<HTMLDivElement>(null);
  const isUnderDock = useIsUnderDock(placeRef);
  return (
    <div ref={placeRef} className={styles.place}>
      <div
        className={styles.pill}
        role="toolbar"
        aria-label="Map zoom"
        data-raised={isUnderDock || undefined}
      >
        <button type="button" aria-label="Zoom out" onClick={camera.zoomOut}>
          −
        </button>
        <button
          type="button"
          className={styles.percent}
          aria-label={`${percent}%. Fit to screen`}
          onClick={camera.fitToScreen}
        >
          {percent}%
        </button>
        <button type="button" aria-label="Zoom in" onClick={camera.zoomIn}>
          +
        </button>
      </div>
    </div>
  );
}
