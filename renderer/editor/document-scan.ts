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

/**
 * The parts that the editor keeps a document in, of some dozen lines each. An edit makes few of them
 * anew, so whatever `keepWithDocument` knows of the others still holds.
 */
export function listParts(doc: Text): readonly Text[] {
  return doc.children ? doc.children.flatMap(listParts) : [doc];
}
