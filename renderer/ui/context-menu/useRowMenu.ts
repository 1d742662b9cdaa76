import { type MouseEvent, type ReactNode, useCallback, useState } from "react";
import type { ContextMenuItem } from "./items";
import { useContextMenu } from "./useContextMenu";

interface RowMenu<Target> {
  /** For a row's right click. */
  openMenu: (event: MouseEvent, target: Target) => void;
  portal: ReactNode;
}

/** One menu for all rows of a list, with what fits the one that was clicked. */
export function useRowMenu<Target>(
  listItems: (target: Target) => ContextMenuItem[],
): RowMenu<Target> {
  const [target, setTarget] = useState<{ clicked: Target } | null>(null);
  const { open, portal } = useContextMenu(target ? listItems(target.clicked) : []);
  const openMenu = useCallback(
    (event: MouseEvent, clicked: Target) => {
      event.preventDefault();
      event.stopPropagation();
      setTarget({ clicked });
      open(event.clientX, event.clientY);
    },
    [open],
  );
  return { openMenu, portal };
}
