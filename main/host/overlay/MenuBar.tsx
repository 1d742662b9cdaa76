/*
 * Draws a row of menu titles with the open list under the current one, and reports a choice, or
 * `null`, through `onChoose`. Keys go through `handleKey` to `moveByKey`, which works out the next
 * state from the present one, while the pointer sets the state directly. Clicks and keys that
 * choose an item meet in `choose`. The keyboard focus stays on the bar itself; the state holds
 * indexes into `menus`, and `idOf` turns them into the element id that tells assistive technology
 * which title or item is current.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { readKey } from "../../../shared/key-press";
import type { MenuChoice, ShownMenu } from "../menu-bar";
import styles from "./MenuBar.module.css";
import { canBeChosen, type MenuState, moveByKey } from "./menu-moves";

interface MenuBarProps {
  menus: ShownMenu[];
  /** Ends the menu bar; `null` when nothing was chosen. */
  onChoose: (choice: MenuChoice | null) => void;
}

/** The program's menus along the window's upper edge. It has the keyboard until it closes. */
export function MenuBar({ menus, onChoose }: MenuBarProps) {
  const [state, setState] = useState<MenuState>({ menu: 0, isOpen: false, item: null });
  const bar = useRef<HTMLDivElement>(null);
  // The bar hears keys only while the focus is in it, so it takes the focus once, after the first
  // render.
  useEffect(() => bar.current?.focus(), []);

  // Separators, disabled items and a `null` item end here without a call to `onChoose`, so the
  // menu stays as it is.
  function choose(menu: number, item: number | null): void {
    if (item !== null && canBeChosen(menus[menu]?.items[item] ?? null)) onChoose({ menu, item });
  }

  function handleKey(event: KeyboardEvent): void {
    // Comes before every early return, so even keys that lead nowhere lose their default action;
    // Tab, for one, can't move the focus away.
    event.preventDefault();
    if (event.ctrlKey || event.metaKey) return;
    const key = readKey({ key: event.key, code: event.code });
    if (key === "Escape" || key === "Alt" || key === "Tab") onChoose(null);
    else if ((key === "Enter" || key === " ") && state.isOpen) choose(state.menu, state.item);
    else {
      // With an open menu, Enter and Space were dealt with above. On a closed bar they count as
      // ArrowDown, which opens the current menu.
      const moved = moveByKey(menus, state, key === "Enter" || key === " " ? "ArrowDown" : key);
      if (!moved) return;
      // `state` belongs to the render that made this handler. Without a render in between, a
      // second ArrowDown would start from the same closed bar as the first and get no further.
      flushSync(() => setState(moved.state)); // several keys may come at once
      // Takes the indexes from `moved`, because `state` in this call is still the old one.
      if (moved.isSure) choose(moved.state.menu, moved.state.item);
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a click beside the menus closes them
    <div
      className={styles.page}
      onMouseDown={(event) => {
        event.preventDefault(); // the bar keeps the keyboard
        // Presses on titles and items bubble up to here as well; only one on the page area itself
        // has both targets equal.
        if (event.target === event.currentTarget) onChoose(null);
      }}
      onContextMenu={(event) => event.preventDefault()}
    >
      <div
        ref={bar}
        className={styles.bar}
        role="menubar"
        aria-activedescendant={idOf(state)}
        tabIndex={0}
        onKeyDown={handleKey}
      >
        {menus.map(({ label, items }, menu) => {
          const isCurrent = menu === state.menu;
          return (
            <div key={label} className={styles.place}>
              <button
                type="button"
                id={idOf({ menu, item: null })}
                className={`qm-menu-row ${styles.title}`}
                role="menuitem"
                tabIndex={-1}
                aria-haspopup="menu"
                aria-expanded={isCurrent && state.isOpen}
                data-active={isCurrent || undefined}
                onMouseDown={() =>
                  setState({ menu, isOpen: !(isCurrent && state.isOpen), item: null })
                }
                onPointerMove={() => {
                  // Passing over another title carries the open list along, but opens none when
                  // the bar is closed.
                  if (!isCurrent) setState({ menu, isOpen: state.isOpen, item: null });
                }}
              >
                {label}
              </button>
              {isCurrent && state.isOpen && (
                <div className={`qm-menu ${styles.menu}`} role="menu" aria-label={label}>
                  {items.map((shown, item) =>
                    shown === null ? (
                      // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
                      <hr key={item} className={styles.separator} />
                    ) : (
                      <button
                        key={shown.label}
                        type="button"
                        id={idOf({ menu, item })}
                        className={`qm-menu-row ${styles.item}`}
                        role="menuitem"
                        tabIndex={-1}
                        aria-disabled={shown.isDisabled}
                        data-active={item === state.item || undefined}
                        onPointerMove={() => {
                          // A disabled item clears the mark instead of taking it. The comparison
                          // spares a render for each small movement within one item.
                          const next = canBeChosen(shown) ? item : null;
                          if (next !== state.item) setState({ ...state, item: next });
                        }}
                        onClick={() => choose(menu, item)}
                      >
                        <span>{shown.label}</span>
                        <kbd className={styles.keys}>{shown.keys}</kbd>
                      </button>
                    ),
                  )}
                </div>
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}

/**
 * Must give the same id for the state as for the drawn element: menu 1 without an item is
 * `menu-1`, its item 2 is `menu-1-2`.
 */
function idOf({ menu, item }: Pick<MenuState, "menu" | "item">): string {
  return item === null ? `menu-${menu}` : `menu-${menu}-${item}`;
}
