import { type ReactNode, useCallback, useState } from "react";
import type { ContextMenuItem } from "./items";
import { type MenuPoint, MenuPopup } from "./MenuPopup";

interface ContextMenu {
  /** Shows the menu at a point of the window, such as the pointer's `clientX` and `clientY`. */
  open: (x: number, y: number) => void;
  close: () => void;
  /** The menu itself. Its owner puts it anywhere in its own output. */
  portal: ReactNode;
}

/**
 * A menu for right clicks. The owner prevents the system's menu, stops the event, keeps in its own
 * state what was clicked, works out the items from that, and calls `open`.
 */
export function useContextMenu(items: ContextMenuItem[]): ContextMenu {
  const [point, setPoint] = useState<MenuPoint | null>(null);
  const open = useCallback((x: number, y: number) => setPoint({ x, y }), []);
  const close = useCallback(() => setPoint(null), []);
  return { open, close, portal: <MenuPopup open={point} items={items} onClose={close} /> };
}
