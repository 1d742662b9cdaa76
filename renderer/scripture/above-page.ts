import type { SyntheticEvent } from "react";

const stop = (event: SyntheticEvent) => event.stopPropagation();

/**
 * For the root of what is drawn above the page. React hands its events on to the component that owns
 * it, for which they would be clicks, presses and keys of its own.
 */
export const KEPT_ABOVE_PAGE = {
  onClick: stop,
  onMouseDown: stop,
  onPointerDown: stop,
  onKeyDown: stop,
  onContextMenu: stop,
  onFocus: stop,
};
