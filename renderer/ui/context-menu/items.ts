import type { ReactNode } from "react";

/** One line of a context menu: something to choose, or a rule between groups of entries. */
export type ContextMenuItem = ContextMenuEntry | { kind: "separator" };

export interface ContextMenuEntry {
  label: string;
  /** Runs before the menu closes. */
  onSelect: () => void;
  /** 16 px square. */
  icon?: ReactNode;
  kind?: "danger" | "neutral";
  disabled?: boolean;
}

export function isSeparator(item: ContextMenuItem): item is { kind: "separator" } {
  return item.kind === "separator";
}
