import { parseSlides, type Slide } from "./slides";

/** Notes shown one after another. A deck lives as long as the window. */
export interface SlideDeck {
  id: string;
  title: string;
  /** In the order in which they are shown. */
  notes: readonly DeckNote[];
}

export interface DeckNote {
  path: string;
  name: string;
}

/**
 * A deck's slides. Each note is led in by its own title; one that has nothing but that is left out, as are
 * all of them until they have been read.
 */
export function composeDeck(notes: readonly (DeckNote & { content: string })[]): Slide[] {
  return notes
    .map(({ name, content }) => parseSlides(content, name))
    .filter((slides) => slides.length > 1)
    .flat();
}
