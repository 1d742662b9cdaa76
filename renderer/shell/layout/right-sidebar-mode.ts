import { Store } from "../../stores/store";

/** What the right column shows: what belongs to the focused tab, or the assistant. */
export type RightSidebarMode = "note" | "ai";

/** It lives as long as the window, whichever study is open. */
export const rightSidebarMode = new Store<RightSidebarMode>("note");
