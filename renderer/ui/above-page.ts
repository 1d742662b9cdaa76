import type { SyntheticEvent } from "react";

const stop = (event: SyntheticEvent) => event.stopPropagation();

/**
 * For the root of what is drawn above the page. React hands its events on to the component that owns
 * it, for which they would be clicks and presses of its own. Keys go on, as the window's shortcuts
 * hear them last.
 */
export const KEPT_ABOVE_PAGE = {
  onClick: stop,
  onMouseDown: stop,
  onPointerDown: stop,
  onContextMenu: stop,
  onFocus: stop,
};

/** Whether a dialog or a menu is open. Keys and the pointer are meant for it then, not for the page. */
export function isPageCovered(): boolean {
  return document.querySelector('[aria-modal="true"], dialog[open], [role="menu"]') !== null;
}
