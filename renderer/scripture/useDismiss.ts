import { type RefObject, useEffect, useEffectEvent } from "react";
import { useTopLayer } from "../ui/top-layer";

/**
 * Ends what is drawn above the page when the page moves or the person turns to something else: by
 * Escape, a press outside of its `parts`, a scroll or a new size of the window.
 */
export function useDismiss(parts: RefObject<HTMLElement | null>[], onDismiss: () => void): void {
  useTopLayer({
    hearKey(event) {
      if (event.key !== "Escape") return;
      event.preventDefault();
      onDismiss();
    },
    onCovered: onDismiss,
  });
  const hear = useEffectEvent(({ type, target }: Event) => {
    if (type === "scroll" && target instanceof HTMLTextAreaElement) return; // by typing: the page rests
    const isInside = ({ current }: RefObject<HTMLElement | null>) =>
      target instanceof Node && current?.contains(target);
    if (!parts.some(isInside)) onDismiss();
  });
  useEffect(() => {
    const listening = new AbortController();
    // On the way down, so before what is pressed acts.
    const options = { capture: true, signal: listening.signal };
    for (const type of ["pointerdown", "scroll", "resize"]) {
      window.addEventListener(type, (event) => hear(event), options);
    }
    return () => listening.abort();
  }, []);
}

/** For when `part` closes: whoever was in it goes on at what opened it. */
export function returnFocus(part: HTMLElement, opener: HTMLElement): void {
  if (part.contains(document.activeElement)) opener.focus({ preventScroll: true });
}
