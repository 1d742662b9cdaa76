import type { ShownItem, ShownMenu } from "../menu-bar";

/** What shows of the menu bar. Both numbers are places in their lists. */
export interface MenuState {
  menu: number;
  isOpen: boolean;
  /** The item that Enter chooses; `null` while there is none. */
  item: number | null;
}

/**
 * Where a key leads; a letter goes to what begins with it, and `isSure` tells that nothing else does.
 * `null` for a key that leads nowhere.
 */
export function moveByKey(
  menus: ShownMenu[],
  state: MenuState,
  key: string,
): { state: MenuState; isSure?: boolean } | null {
  const items = menus[state.menu]?.items ?? [];
  const open = (menu: number, isOpen = true): { state: MenuState } => {
    const item = isOpen ? nextPlace(menus[menu]?.items ?? [], canBeChosen, null, 1) : null;
    return { state: { menu, isOpen, item } };
  };
  switch (key) {
    case "ArrowLeft":
      return open((state.menu + menus.length - 1) % menus.length, state.isOpen);
    case "ArrowRight":
      return open((state.menu + 1) % menus.length, state.isOpen);
    case "ArrowDown":
    case "ArrowUp": {
      if (!state.isOpen) return open(state.menu);
      const step = key === "ArrowDown" ? 1 : -1;
      return { state: { ...state, item: nextPlace(items, canBeChosen, state.item, step) } };
    }
    case "Home":
      return { state: { ...state, item: nextPlace(items, canBeChosen, null, 1) } };
    case "End":
      return { state: { ...state, item: nextPlace(items, canBeChosen, null, -1) } };
  }
  if (key.length !== 1) return null;
  const begins = (label: string) => label.toLowerCase().startsWith(key);
  if (!state.isOpen) {
    const menu = menus.findIndex(({ label }) => begins(label));
    return menu < 0 ? null : open(menu);
  }
  const isMeant = (item: ShownItem | null) => canBeChosen(item) && begins(item.label);
  const item = nextPlace(items, isMeant, state.item, 1);
  if (item === null) return null;
  return { state: { ...state, item }, isSure: items.filter(isMeant).length === 1 };
}

export function canBeChosen(item: ShownItem | null): item is ShownItem {
  return item !== null && !item.isDisabled;
}

/** The next place in the given direction, round the ends, whose item is wanted. */
function nextPlace(
  items: (ShownItem | null)[],
  isWanted: (item: ShownItem | null) => boolean,
  from: number | null,
  step: 1 | -1,
): number | null {
  const places = items.flatMap((item, i) => (isWanted(item) ? [i] : []));
  if (step < 0) places.reverse();
  const next = places.find((place) => from === null || (place - from) * step > 0);
  return next ?? places[0] ?? null;
}
