import { type NoteSearchIndex, type SearchHit, search } from "../notes/note-search";

/** Of a pasted page. They lead to the same note, and a search for all of it would stop the window. */
const MOST_LETTERS = 300;

/** What the index has for a query. A search that fails finds nothing. */
export function findNotes(index: NoteSearchIndex | null, query: string): SearchHit[] {
  try {
    return index ? search(index, query.slice(0, MOST_LETTERS)) : [];
  } catch (error) {
    console.error("[sidebar] a search failed", error);
    return [];
  }
}
