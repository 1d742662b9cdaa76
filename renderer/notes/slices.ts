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
      await nextTask();
      signal?.throwIfAborted();
      sliceEnd = performance.now() + SLICE_MS;
    }
    work(item);
  }
}

/**
 * When nothing else waits, where the browser can tell. Unlike a timer it has no least delay, which
 * would add half as much again to long work.
 */
function nextTask(): Promise<void> {
  if ("scheduler" in globalThis) return scheduler.postTask(() => {}, { priority: "background" });
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
