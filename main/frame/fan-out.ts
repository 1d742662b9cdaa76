/**
 * A file that is slow to come keeps a thread of the 128 that the program has for files. So seven callers
 * leave room for what is urgent.
 */
const MOST_AT_ONCE = 16;

/** Runs `step` for every item, 16 at a time, and hands back the outcomes in the items' order. */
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
