/** Half a frame, so that typing and drawing have the other half. */
const SLICE_MS = 8;

/**
 * Does the work for each item, and lets everything else in the window go first after each slice of
 * time. Ends with the signal's reason once it is aborted.
 */
export async function forEachInSlices<Item>(
  items: Iterable<Item>,
  work: (item: Item) => void,
  signal?: AbortSignal,
): Promise<void> {
  let sliceEnd = performance.now() + SLICE_MS;
  for (const item of items) {
    if (performance.now() >= sliceEnd) {
      await new Promise((resolve) => setTimeout(resolve));
      signal?.throwIfAborted();
      sliceEnd = performance.now() + SLICE_MS;
    }
    work(item);
  }
}
