import { useLayoutEffect, useRef } from "react";
import type { TabPath } from "../../../shared/workspace";
import { Store } from "../../stores/store";
import { isGraphPath, parseBibleChapterPath } from "../../workspace/tab-paths";
import type { Workspace } from "../../workspace/workspace";

export const LEFT_COLUMN_WIDTH = 320;
export const RIGHT_COLUMN_WIDTHS: Record<RightSidebar, number> = {
  graph: 416,
  bible: 384,
  note: 384,
  ai: 384,
};
/** What the panes keep between the columns. */
const MIN_NOTES_WIDTH = 300;

/** What the right column can show beside the focused tab. */
export type RightSidebar = "graph" | "bible" | "note" | "ai";

/**
 * What the person wants there: what belongs to the focused tab, or the assistant. A chapter has a sidebar
 * of its own, which gives way only to "ai here". That lasts until another tab gets the focus.
 */
export type RightSidebarMode = "note" | "ai" | "ai here";

/** It lives as long as the window, whichever study is open. */
export const rightSidebarMode = new Store<RightSidebarMode>("note");

export function chooseRightSidebar(
  activeFilePath: TabPath | null,
  mode: RightSidebarMode,
): RightSidebar {
  if (mode === "ai here") return "ai";
  if (parseBibleChapterPath(activeFilePath)) return "bible";
  if (mode === "ai") return "ai";
  return isGraphPath(activeFilePath) ? "graph" : "note";
}

/** In px, 0 while a column is closed. */
interface ColumnWidths {
  left: number;
  right: number;
}

/**
 * The column that has to go so that the notes keep their room, or `null`. It is the one that stood
 * there before the other opened; where both did, the left one.
 */
export function columnToClose(
  now: ColumnWidths,
  before: ColumnWidths,
  windowWidth: number,
): "left" | "right" | null {
  if (now.left === 0 || now.right === 0) return null;
  if (now.left + MIN_NOTES_WIDTH + now.right <= windowWidth) return null;
  return before.left === 0 ? "right" : "left";
}

/** Closes a column whenever the notes would get too narrow, whatever has opened the other one. */
export function useRoomForNotes(
  { left, right }: ColumnWidths,
  dispatch: Workspace["dispatch"],
): void {
  const before = useRef({ left, right });
  useLayoutEffect(() => {
    const now = { left, right };
    function makeRoom() {
      const column = columnToClose(now, before.current, window.innerWidth);
      before.current = now;
      if (column === "left") dispatch({ type: "SET_LEFT_SIDEBAR", open: false });
      if (column === "right") dispatch({ type: "SET_RIGHT_SIDEBAR", open: false });
    }
    makeRoom();
    window.addEventListener("resize", makeRoom);
    return () => window.removeEventListener("resize", makeRoom);
  }, [left, right, dispatch]);
}
