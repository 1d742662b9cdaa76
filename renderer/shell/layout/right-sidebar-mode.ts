import { Store } from "../../stores/store";

/**
 * What the right column shows: what belongs to the focused tab, or the assistant. A chapter has a sidebar
 * of its own, which gives way only to "ai here". That lasts until another tab gets the focus.
 */
export type RightSidebarMode = "note" | "ai" | "ai here";

/** It lives as long as the window, whichever study is open. */
export const rightSidebarMode = new Store<RightSidebarMode>("note");
