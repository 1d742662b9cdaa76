import type { Text } from "@codemirror/state";

/**
 * Keeps what a scan has found with its document. Caret moves and scrolling ask again and again, and
 * only an edit makes another document.
 */
export function keepWithDocument<Found>(scan: (doc: Text) => Found): (doc: Text) => Found {
  const kept = new WeakMap<Text, { found: Found }>();
  return (doc) => {
    let entry = kept.get(doc);
    if (!entry) {
      entry = { found: scan(doc) };
      kept.set(doc, entry);
    }
    return entry.found;
  };
}
