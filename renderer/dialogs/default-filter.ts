import { nameKey } from "../../shared/name-key";

/** How well an item's label answers what is typed, from 1000 for the very same; 0 drops the item. */
export function defaultFilter<Item>(
  query: string,
  item: Item,
  getLabel: (item: Item) => string,
): number {
  const wanted = nameKey(query.trim());
  if (wanted === "") return 1;
  const label = nameKey(getLabel(item));
  if (!label.includes(wanted)) return 0;
  if (label === wanted) return 1000;
  if (label.startsWith(wanted)) return 500;
  return beginsWord(wanted, label) ? 200 : 100;
}

/** Whether a run of the letters a to z and of digits begins with what is wanted. */
function beginsWord(wanted: string, label: string): boolean {
  if (!/^[a-z0-9]+$/.test(wanted)) return false;
  // Taking thousands of labels apart at each letter takes 5 ms, this takes 1.
  for (let at = label.indexOf(wanted); at >= 0; at = label.indexOf(wanted, at + 1)) {
    if (at === 0 || !/[a-z0-9]/.test(label.charAt(at - 1))) return true;
  }
  return false;
}

/** The items with a score above 0, the best first. Equal ones keep their order. */
export function rankItems<Item>(
  items: readonly Item[],
  score: (item: Item) => number | boolean,
): Item[] {
  const found: { item: Item; score: number }[] = [];
  for (const item of items) {
    const itemScore = Number(score(item));
    if (itemScore > 0) found.push({ item, score: itemScore });
  }
  return found.sort((a, b) => b.score - a.score).map(({ item }) => item);
}
