import type { VerseRef } from "../../shared/bible/records";

/** A place in the window. */
export interface WindowPoint {
  clientX: number;
  clientY: number;
}

/**
 * What the window can put onto a canvas. Without a point it comes into the middle of what is in view.
 * Each answers with the id of what was made; `null` when there is none.
 */
export interface CanvasHandle {
  addNoteCard(notePath: string, point?: WindowPoint): string | null;
  addVerseCard(ref: VerseRef, verseText: string | null, point?: WindowPoint): string | null;
  insertImage(relPath: string, studyPath: string, point?: WindowPoint): Promise<string | null>;
}
