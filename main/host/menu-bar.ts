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
