/**
 * Keeps a question from being asked while it waits for its answer. All who want it meanwhile share
 * one more at the end, so the last answer is never older than the last call.
 */
export function oneAtATime(ask: () => Promise<void>): () => Promise<void> {
  let current: Promise<void> | null = null;
  let next: Promise<void> | null = null;

  function start(): Promise<void> {
    next = null;
    current = ask().finally(() => {
      current = null;
    });
    return current;
  }

  return () => {
    if (!current) return start();
    next ??= current.then(start, start);
    return next;
  };
}
