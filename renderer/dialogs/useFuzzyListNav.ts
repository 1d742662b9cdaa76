import { useState } from "react";

/**
 * The row of a list that Enter picks, and the keys that move it: round the ends, while the field above
 * keeps all others. `hearKey` goes to the `Modal` or the layer that the list is in.
 */
export function useFuzzyListNav<Item>(items: readonly Item[], onPick: (item: Item) => void) {
  const [cursor, setCursor] = useState(0);
  const last = Math.max(items.length - 1, 0);
  if (cursor > last) setCursor(last);

  function commitSelected(): void {
    const item = items[Math.min(cursor, last)];
    if (item !== undefined) onPick(item);
  }

  function hearKey(event: KeyboardEvent): void {
    if (items.length === 0) return;
    if (event.key === "Enter") commitSelected();
    else if (event.key === "ArrowDown") setCursor(cursor >= last ? 0 : cursor + 1);
    else if (event.key === "ArrowUp") setCursor(cursor === 0 ? last : cursor - 1);
    else return;
    event.preventDefault();
  }

  return { cursor, setCursor, commitSelected, hearKey };
}
