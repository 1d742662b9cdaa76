import { type RefObject, useLayoutEffect } from "react";
import type { PaneNode, TabPath } from "../../shared/workspace";
import { walkGroups } from "../workspace/tree";

/** The verse at the upper edge, and how much of it is scrolled out, in px. */
interface ReadingPlace {
  verse: number;
  offset: number;
}

/** Where one is in the open chapters and passages, by `nameTab`; none is kept at their beginning. */
const places = new Map<string, ReadingPlace>();

export function nameTab(groupId: string, path: TabPath): string {
  return `${groupId} ${path}`;
}

/** So that a text whose tab is opened anew begins at its first verse. */
export function forgetClosedTabs(root: PaneNode): void {
  const open = new Set(
    walkGroups(root).flatMap(({ id, tabs }) => tabs.map((path) => nameTab(id, path))),
  );
  for (const tab of places.keys()) if (!open.has(tab)) places.delete(tab);
}

export function hasReadingPlace(tab: string): boolean {
  return places.has(tab);
}

/** Brings the reader back to their place in a text, which may be in another translation by now. */
export function useReadingPlace(
  tab: string,
  scrollerRef: RefObject<HTMLElement | null>,
  isHidden = false,
): void {
  useLayoutEffect(() => {
    const place = places.get(tab);
    const scroller = scrollerRef.current;
    if (!place || !scroller || isHidden) return;
    const row = listRows(scroller).find(({ dataset }) => Number(dataset.verse) === place.verse);
    if (row) scroller.scrollTop += topOf(row) - topOf(scroller) + place.offset;
  }, [tab, scrollerRef, isHidden]);
}

/** Called whenever the text has scrolled. */
export function keepReadingPlace(tab: string, scroller: HTMLElement): void {
  const edge = topOf(scroller);
  const row = listRows(scroller).findLast((row) => topOf(row) <= edge);
  if (row) places.set(tab, { verse: Number(row.dataset.verse), offset: edge - topOf(row) });
  else places.delete(tab);
}

function listRows(scroller: HTMLElement): HTMLElement[] {
  return Array.from(scroller.querySelectorAll<HTMLElement>("[data-verse]"));
}

function topOf(element: HTMLElement): number {
  return element.getBoundingClientRect().top;
}
