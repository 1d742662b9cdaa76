import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { inSystemWords } from "../platform";
import { choosePlacement, placeTip } from "./placement";
import styles from "./TooltipProvider.module.css";
import { followTips, type Tip } from "./tips";

/**
 * Shows a tip for whatever in the page has a `title` or `data-tooltip`, in place of the system's.
 * `data-tooltip-placement` on it or around it names the side to take where there is room.
 */
export function TooltipProvider() {
  const [tip, setTip] = useState<Tip | null>(null);
  useEffect(() => followTips(setTip), []);
  return tip && createPortal(<TipBox tip={tip} />, document.body);
}

function TipBox({ tip }: { tip: Tip }) {
  const ref = useRef<HTMLDivElement>(null);

  // Its text decides how wide it is, so it is measured before it is seen.
  useLayoutEffect(() => {
    const box = ref.current;
    if (!box) return;
    const page = { width: window.innerWidth, height: window.innerHeight };
    const size = { width: box.offsetWidth, height: box.offsetHeight };
    const placement = choosePlacement(tip.target, page, tip.preferred);
    const { left, top, maxWidth } = placeTip(tip.target, size, page, placement);
    Object.assign(box.style, { left: `${left}px`, top: `${top}px`, maxWidth: `${maxWidth}px` });
  }, [tip]);

  return (
    <div ref={ref} role="tooltip" className={`qm-one-line ${styles.tip}`} data-theme="dark">
      {inSystemWords(tip.text)}
    </div>
  );
}
