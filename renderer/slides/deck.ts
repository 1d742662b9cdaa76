import { makeShow, type ShownSlide } from "./show";

/** Notes shown one after another. A deck lives as long as the window. */
export interface SlideDeck {
  id: string;
  title: string;
  subtitle?: string;
  /** In the order in which they are shown. */
  notes: readonly DeckNote[];
}

export interface DeckNote {
  path: string;
  name: string;
}

interface DeckTexts {
  title: string;
  subtitle?: string;
  notes: readonly (DeckNote & { content: string })[];
}

/**
 * A deck's slides. Several notes are led in by the deck's title, and each by its own; a note that has
 * nothing but its title is left out.
 */
export function composeDeck({ title, subtitle = "", notes }: DeckTexts): ShownSlide[] {
  const shows = notes
    .map(({ name, content }) => makeShow(content, name))
    .filter((slides) => slides.length > 1);
  if (notes.length < 2 || shows.length === 0) return shows.flat();
  return [{ kind: "title", title, subtitle: subtitle || null, line: 0 }, ...shows.flat()];
}
