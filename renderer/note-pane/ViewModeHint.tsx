import { useRef } from "react";
import { commandKeys } from "../ui/command-keys";
import { useIsUnderDock } from "../ui/dock-ground";
import type { ViewMode } from "./note-views";
import styles from "./ViewModeHint.module.css";

const VIEW_MODE_LABEL: Record<ViewMode, string> = {
  live: "Live",
  source: "Source",
  reading: "Reading",
  mindmap: "Mind map",
  slides: "Slides",
};

/**
 * Names the mode below the view, and the key that changes it: at the right, or at the left where the dock lies there.
 * Where it lies on both ends, the words would be cut, and don't show.
 */
export function ViewModeHint({ mode }: { mode: ViewMode }) {
  const leftRef = useRef<HTMLSpanElement>(null);
  const rightRef = useRef<HTMLSpanElement>(null);
  const isLeftFree = !useIsUnderDock(leftRef);
  const isRightFree = !useIsUnderDock(rightRef);
  const end = isRightFree ? "right" : isLeftFree ? "left" : "none";
  return (
    <div className={styles.hint} data-end={end} aria-hidden="true">
      <span ref={leftRef} className={styles.left} />
      <span ref={rightRef} className={styles.place}>
        <span className={styles.words}>
          {VIEW_MODE_LABEL[mode]} · Press <kbd>{commandKeys("view:cycle-mode")}</kbd> to switch view
        </span>
      </span>
    </div>
  );
}
