import { type KeyboardEvent, type PointerEvent, useState } from "react";
import type { PaneSplit } from "../../../shared/workspace";
import type { Area } from "./placement";
import styles from "./SplitDivider.module.css";

export interface DividerActions {
  /** Hears each step of a drag. */
  onMoveDivider: (splitId: string, sizes: PaneSplit["sizes"]) => void;
  /** Hears where the divider has come to rest. */
  onResizeSplit: (splitId: string, sizes: PaneSplit["sizes"]) => void;
}

interface SplitDividerProps extends DividerActions {
  split: PaneSplit;
  /** What the split divides. */
  area: Area;
}

const SMALLEST_SHARE = 0.1;
/** By how much an arrow key moves the divider. */
const KEY_STEP = 0.02;

/** The line between two panes, which the pointer or the arrow keys move. */
export function SplitDivider({ split, area, onMoveDivider, onResizeSplit }: SplitDividerProps) {
  const isSideBySide = split.direction === "horizontal";
  const share = split.sizes[0];
  const [drag, setDrag] = useState<{ from: number; share: number; extent: number } | null>(null);
  const place = isSideBySide ? area.left + area.width * share : area.top + area.height * share;
  const pointerPlace = (event: PointerEvent) => (isSideBySide ? event.clientX : event.clientY);

  function beginDrag(event: PointerEvent<HTMLElement>) {
    const panes = event.currentTarget.parentElement;
    if (event.button !== 0 || !panes) return;
    const extent = isSideBySide ? panes.clientWidth * area.width : panes.clientHeight * area.height;
    if (extent <= 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    setDrag({ from: pointerPlace(event), share, extent });
  }

  function moveByKey(event: KeyboardEvent) {
    const [less, more] = isSideBySide ? ["ArrowLeft", "ArrowRight"] : ["ArrowUp", "ArrowDown"];
    if (event.key !== less && event.key !== more) return;
    event.preventDefault();
    onResizeSplit(split.id, sizesFor(share + (event.key === more ? KEY_STEP : -KEY_STEP)));
  }

  function moveByPointer(event: PointerEvent) {
    if (!drag) return;
    const moved = (pointerPlace(event) - drag.from) / drag.extent;
    onMoveDivider(split.id, sizesFor(drag.share + moved));
  }

  function endDrag() {
    setDrag(null);
    onResizeSplit(split.id, split.sizes);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
    <div
      role="separator"
      aria-label="Resize panes"
      aria-orientation={isSideBySide ? "vertical" : "horizontal"}
      aria-valuenow={Math.round(share * 100)}
      aria-valuemin={SMALLEST_SHARE * 100}
      aria-valuemax={(1 - SMALLEST_SHARE) * 100}
      tabIndex={0}
      className={styles.divider}
      style={
        isSideBySide
          ? { left: percent(place), top: percent(area.top), height: percent(area.height) }
          : { top: percent(place), left: percent(area.left), width: percent(area.width) }
      }
      data-dragging={drag !== null || undefined}
      onKeyDown={moveByKey}
      onMouseDown={(event) => event.preventDefault()}
      onPointerDown={beginDrag}
      onPointerMove={moveByPointer}
      onLostPointerCapture={endDrag}
    >
      {drag && <div className={styles.cover} />}
    </div>
  );
}

function sizesFor(share: number): PaneSplit["sizes"] {
  const first = Math.min(Math.max(share, SMALLEST_SHARE), 1 - SMALLEST_SHARE);
  return [first, 1 - first];
}

const percent = (share: number) => `${share * 100}%`;
