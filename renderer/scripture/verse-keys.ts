import { useEffect, useEffectEvent } from "react";
import { isPageCovered } from "../ui/above-page";
import { isTextField } from "../ui/text-field";
import { dropRepeats } from "../ui/top-layer";
import type { BoundVerseActions } from "./verse-actions";

interface VerseKeyActions extends BoundVerseActions {
  /** Ends the selection. */
  onClear: () => void;
}

/**
 * Wherever verses are selected, in the order of the selections. The keys belong to the last one that
 * takes them, or one press would write a quote for each.
 */
const places: { take: () => VerseKeyActions | null }[] = [];

/**
 * Lets N, I, Escape and the system's copy command act on the selected verses, while this is the
 * place where a verse was selected last. `selection` is a new object for each selection, `null` for
 * none; `actions` are `null` while the selected verses are out of sight.
 */
export function useVerseKeys(selection: object | null, actions: VerseKeyActions | null): void {
  const take = useEffectEvent(() => actions);
  useEffect(() => {
    if (!selection) return;
    const place = { take: () => take() };
    if (places.push(place) === 1) listen();
    return () => {
      places.splice(places.indexOf(place), 1);
      if (places.length === 0) stopListening();
    };
  }, [selection]);
}

function listen(): void {
  window.addEventListener("keydown", handleKey);
  window.addEventListener("copy", handleCopy);
}

function stopListening(): void {
  window.removeEventListener("keydown", handleKey);
  window.removeEventListener("copy", handleCopy);
}

function handleKey(event: KeyboardEvent): void {
  const actions = findActions(event);
  const act = actions && findAct(event, actions);
  if (!act) return;
  event.preventDefault();
  act();
  dropRepeats(); // the focus may be in a text by now
}

function findAct(event: KeyboardEvent, actions: VerseKeyActions): (() => void) | null {
  if (event.key === "Escape") return actions.onClear;
  if (event.ctrlKey || event.metaKey || event.altKey) return null;
  switch (event.key.toLowerCase()) {
    case "n":
      return actions.onCapture;
    case "i":
      return actions.insertTargetLabel === null ? null : actions.onInsert;
    default:
      return null;
  }
}

/** The system's copy command, which a key or the menu gives. Selected text goes first. */
function handleCopy(event: ClipboardEvent): void {
  const actions = findActions(event);
  if (!actions || !document.getSelection()?.isCollapsed) return;
  event.preventDefault();
  actions.onCopy();
}

/** `null` when the event is meant for something else. */
function findActions(event: Event): VerseKeyActions | null {
  if (event.defaultPrevented || isTextField(event.target) || isPageCovered()) return null;
  for (const { take } of places.toReversed()) {
    const actions = take();
    if (actions) return actions;
  }
  return null;
}
