/** More open files than this at once run into the system's limit in large studies. */
const MOST_AT_ONCE = 64;

/** Runs `step` for every item, 64 at a time, and hands back the outcomes in the items' order. */
export async function fanOut<Item, Result>(
  items: readonly Item[],
  step: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = new Array(items.length);
  let next = 0;
  async function work(): Promise<void> {
    while (next < items.length) {
      const i = next++;
      results[i] = await step(items[i] as Item);
    }
  }
  await Promise.all(Array.from({ length: Math.min(MOST_AT_ONCE, items.length) }, work));
  return results;
}
