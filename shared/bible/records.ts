/** One row of the table of the 66 books. */
export interface BibleBook {
  /** The canonical name, by which every other record names the book. */
  name: string;
  abbreviations: string[];
  /** How many it has. */
  chapters: number;
  testament: "OT" | "NT";
  /** Place in the canon, 1 to 66. */
  order: number;
}

/** A verse, a range of verses, or without `verse` the whole chapter. */
export interface VerseRef {
  book: string;
  chapter: number;
  verse?: number;
  /** The range may run into a later chapter; without `endVerse` it runs to that chapter's end. */
  endChapter?: number;
  endVerse?: number;
}

/** A verse without its marks, as the list of all verses holds it. */
export interface PlainVerse {
  book: string;
  chapter: number;
  verse: number;
  /** Empty where the translation leaves the verse out. */
  text: string;
  /** Label of the translation that the text is from, which may not be the one asked for. */
  translation: string;
}

export interface BibleVerse extends PlainVerse {
  /** The same text in runs. */
  segments?: VerseSegment[];
  /** A paragraph begins with this verse. */
  paragraph?: "start";
  /** Poetry, indented by so many levels. */
  poetry?: 1 | 2;
  /** Stands above the verse. */
  heading?: string;
  /** In the order of their markers. */
  notes?: VerseFootnote[];
}

/**
 * A run of a verse's text: plain ("text"), words of Jesus ("wj"), words that the translators
 * supplied ("add") or the divine name ("nd"). A "note" marks the place of the footnote `id`.
 */
export type VerseSegment =
  | {
      t: "text" | "wj" | "add" | "nd";
      v: string;
      /** Strong's number, such as "H0430". */
      strong?: string;
    }
  | { t: "note"; id: string };

export interface VerseFootnote {
  /** Unique within the verse. */
  id: string;
  text: string;
}

export interface TranslationInfo {
  /** In lower case. */
  id: string;
  name: string;
  abbrev: string;
  source: "bundled" | "installed";
  ready: boolean;
}
