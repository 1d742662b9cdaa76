import type { LinkRef } from "./records";

/** What the elements of a canvas may carry; a file from elsewhere may hold anything in its place. */
interface CanvasFile {
  elements?: ({ customData?: Card | null } | null)[];
}

interface Card {
  kind?: unknown;
  notePath?: unknown;
  ref?: { book?: unknown; chapter?: unknown; verse?: unknown; endVerse?: unknown } | null;
}

/**
 * The note and verse cards of a canvas, as links. A note card leads to the path that it was made
 * with, even when that note has gone. A text that is no canvas has none.
 */
export function parseCanvasNoteCards(canvasPath: string, text: string): LinkRef[] {
  return readElements(text).flatMap((element) => {
    const { kind, notePath, ref } = element?.customData ?? {};
    const link = { sourcePath: canvasPath, alias: null };
    if (kind === "note-card" && typeof notePath === "string" && notePath !== "") {
      return { ...link, target: notePath, resolvedPath: notePath };
    }
    const verse = kind === "verse-card" ? readVerse(ref) : null;
    return verse === null ? [] : { ...link, target: verse, resolvedPath: null };
  });
}

function readElements(text: string): NonNullable<CanvasFile["elements"]> {
  try {
    const canvas = JSON.parse(text) as CanvasFile | null;
    return Array.isArray(canvas?.elements) ? canvas.elements : [];
  } catch {
    return [];
  }
}

/** "John 3:16" or "John 3:16-18". */
function readVerse(ref: Card["ref"]): string | null {
  const { book, chapter, verse, endVerse } = ref ?? {};
  if (typeof book !== "string" || typeof chapter !== "number" || typeof verse !== "number") {
    return null;
  }
  const end = typeof endVerse === "number" && endVerse !== verse ? `-${endVerse}` : "";
  return `${book} ${chapter}:${verse}${end}`;
}
