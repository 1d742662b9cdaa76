import { createRef, type RefObject, useLayoutEffect, useState } from "react";

/** What scrolls under the dock ends so far above the window's edge, in px: `--dock-room` in styles. */
export const DOCK_ROOM = 80;

/** The dock, which floats above the window's lower edge while a study is open. */
export const dockRef = createRef<HTMLDivElement>();

/** Whether the dock lies on an element. What moves the one or the other ends with a transition. */
export function useIsUnderDock(ref: RefObject<HTMLElement | null>): boolean {
  const [isUnder, setIsUnder] = useState(false);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const look = () => setIsUnder(isOverlapping(element, dockRef.current));
    const observer = new ResizeObserver(look);
    observer.observe(element.parentElement ?? element);
    const listening = new AbortController();
    for (const type of ["transitionend", "animationend", "resize"]) {
      window.addEventListener(type, look, { signal: listening.signal });
    }
    return () => {
      observer.disconnect();
      listening.abort();
    };
  }, [ref]);
  return isUnder;
}

function isOverlapping(element: HTMLElement, dock: HTMLElement | null): boolean {
  if (!dock) return false;
  const [a, b] = [element.getBoundingClientRect(), dock.getBoundingClientRect()];
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}
