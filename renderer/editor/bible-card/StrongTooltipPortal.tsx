import { type RefObject, useLayoutEffect } from "react";
import { createPortal } from "react-dom";
import type { LexiconEntry } from "../../../shared/lexicon";
import { KEPT_ABOVE_PAGE } from "../../ui/above-page";
import { keepFocus } from "../../ui/keep-focus";
import { placeTooltip } from "./placement";
import styles from "./StrongTooltipPortal.module.css";

export interface StrongTooltip {
  entry: LexiconEntry;
  /** Of the word in the passage, in the window. */
  rect: DOMRect;
}

interface StrongTooltipPortalProps {
  ref: RefObject<HTMLDivElement | null>;
  tooltip: StrongTooltip;
  onMouseLeave: () => void;
  onInsert?: (entry: LexiconEntry) => void;
}

/** What the lexicon says about a Hebrew or Greek word. */
export function StrongTooltipPortal({
  ref,
  tooltip,
  onMouseLeave,
  onInsert,
}: StrongTooltipPortalProps) {
  const { entry, rect } = tooltip;
  const { word, id, translit, gloss, def, lang } = entry;
  const isHebrew = lang === "hbo";

  useLayoutEffect(() => {
    const box = ref.current;
    if (!box) return;
    const window = { width: innerWidth, height: innerHeight };
    box.style.maxHeight = ""; // an earlier word's
    const { left, top, room } = placeTooltip(rect, box.offsetHeight, window);
    Object.assign(box.style, { left: `${left}px`, top: `${top}px`, maxHeight: `${room}px` });
  }, [ref, rect]);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the pointer keeps it open
    <div ref={ref} className={styles.tooltip} onMouseLeave={onMouseLeave} {...KEPT_ABOVE_PAGE}>
      <div className={styles.entry}>
        <div className={styles.head}>
          <span className={styles.word} lang={lang} dir={isHebrew ? "rtl" : "ltr"}>
            {word}
          </span>
          <span className="qm-label">{id}</span>
        </div>
        <p className={styles.translit}>{translit}</p>
        <p>{gloss}</p>
        {def && def !== gloss && <p className={styles.definition}>{def}</p>}
      </div>
      {onInsert && (
        <button
          type="button"
          className={`qm-button ${styles.insert}`}
          onMouseDown={keepFocus}
          onClick={() => onInsert(entry)}
        >
          Insert {isHebrew ? "Hebrew" : "Greek"} word
        </button>
      )}
    </div>,
    document.body,
  );
}
