/*
 * Plays rows of keys through `moveByKey`, each from a closed bar at the first menu, and compares
 * where the last key led, written as short text.
 */
import { expect, test } from "vitest";
import { type MenuState, moveByKey } from "./menu-moves";

const item = (label: string, isDisabled = false) => ({ label, keys: "", isDisabled });
/**
 * Holds the awkward cases: a disabled first item, a separator between items, and a menu where
 * nothing can be chosen.
 */
const MENUS = [
  { label: "File", items: [item("New Note", true), item("Save"), null, item("Quit")] },
  { label: "Edit", items: [item("Cut"), item("Copy"), item("Paste")] },
  { label: "Help", items: [item("Documentation", true)] },
];

/** As "File" while only the bar shows, "File: Save" with an item, "Help:" where none can be chosen. */
function read({ menu, isOpen, item }: MenuState): string {
  // Without an item the index -1 finds nothing, and `trim` takes off the space that is left:
  // "Help:".
  const { label, items } = MENUS[menu] ?? { label: "", items: [] };
  return isOpen ? `${label}: ${items[item ?? -1]?.label ?? ""}`.trim() : label;
}

// "c" fits both Cut and Copy, so it steps between them; "p" fits Paste alone, which makes the move
// sure.
test.each([
  ["ArrowRight", "Edit"],
  ["ArrowLeft", "Help"],
  ["ArrowDown", "File: Save"],
  ["ArrowDown ArrowDown", "File: Quit"],
  ["ArrowDown ArrowDown ArrowDown", "File: Save"],
  ["ArrowDown ArrowUp", "File: Quit"],
  ["ArrowDown ArrowRight", "Edit: Cut"],
  ["h", "Help:"],
  ["h ArrowDown", "Help:"],
  ["e", "Edit: Cut"],
  ["e c", "Edit: Copy"],
  ["e c c", "Edit: Cut"],
  ["e End", "Edit: Paste"],
  ["e p", "Edit: Paste, surely"],
  ["f n", "nowhere"],
  ["x", "nowhere"],
])("%s leads to %s", (keys, place) => {
  let state: MenuState = { menu: 0, isOpen: false, item: null };
  let reached = "";
  for (const key of keys.split(" ")) {
    const moved = moveByKey(MENUS, state, key);
    // A key that leads nowhere keeps the state for the next one.
    state = moved?.state ?? state;
    reached = moved ? read(state) + (moved.isSure ? ", surely" : "") : "nowhere";
  }
  expect(reached).toBe(place);
});
