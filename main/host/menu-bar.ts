import type { Draw } from "./drawing";
import type { Desktop } from "./types";

/** The program's menu bar. The choice is a `MenuChoice`. */
export interface MenuBarRequest {
  kind: "menu-bar";
  title: string;
  menus: ShownMenu[];
}

export interface ShownMenu {
  label: string;
  /** `null` draws a line. */
  items: (ShownItem | null)[];
}

export interface ShownItem {
  label: string;
  /** The keys that do the same, in this system's own signs. */
  keys: string;
  isDisabled: boolean;
}

/** Where the chosen item stands. */
export interface MenuChoice {
  menu: number;
  item: number;
}

/** The desktop's menu bar, drawn over the page. */
export function createMenuBar(draw: Draw): Pick<Desktop, "chooseFromMenuBar"> {
  let isOpen = false;
  return {
    async chooseFromMenuBar(menus) {
      if (isOpen) return null; // Alt was pressed again before it showed
      isOpen = true;
      try {
        const request: MenuBarRequest = { kind: "menu-bar", title: "Menu bar", menus };
        return (await draw(request, {})) as MenuChoice | null;
      } finally {
        isOpen = false;
      }
    },
  };
}
