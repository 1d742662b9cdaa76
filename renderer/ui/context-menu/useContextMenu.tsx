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
 * state what was clicked, works out the items from that, and calls `open`. The title says what the menu
 * is about, where that isn't plain.
 */
export function useContextMenu(items: ContextMenuItem[], title?: string): ContextMenu {
  const [point, setPoint] = useState<MenuPoint | null>(null);
  const open = useCallback((x: number, y: number) => setPoint({ x, y }), []);
  const close = useCallback(() => setPoint(null), []);
  const portal = <MenuPopup open={point} title={title} items={items} onClose={close} />;
  return { open, close, portal };
}
