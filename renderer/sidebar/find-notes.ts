import { type NoteSearchIndex, type SearchHit, search } from "../notes/note-search";

/** What the index has for a query. A search that fails finds nothing. */
export function findNotes(index: NoteSearchIndex | null, query: string): SearchHit[] {
  try {
    return index ? search(index, query) : [];
  } catch (error) {
    console.error("[sidebar] a search failed", error);
    return [];
  }
}
