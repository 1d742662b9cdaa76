import type { BibleBook, VerseRef } from "../../shared/bible/records";
import { createBibleRefParser } from "../../shared/bible/references";
import type { FileReadResult } from "../../shared/study";
import { PerNote } from "./per-note";

/** The references in the notes' plain text, by path. A note without any has no entry. */
export type InlineRefMap = ReadonlyMap<string, VerseRef[]>;

export function scanInlineBibleRefs(
  notes: readonly FileReadResult[],
  books: readonly BibleBook[],
): InlineRefMap {
  const refs = keepInlineRefs(books);
  for (const { path, content } of notes) refs.setText(path, content);
  return refs.facts;
}

/** The same for notes that change: each save has one note read again. */
export function keepInlineRefs(books: readonly BibleBook[]): PerNote<VerseRef[]> {
  const { scan } = createBibleRefParser(books);
  return new PerNote((text) => {
    const refs = scan(blankWikilinks(text)).map(({ ref }) => ref);
    return refs.length > 0 ? refs : null;
  });
}

/** What links say is in the link index, and would count twice. */
function blankWikilinks(text: string): string {
  // A link that isn't closed is passed over whole: it has no other link within it, and looking for
  // one from each of its brackets would take minutes on a long line of them.
  return text.replace(/\[\[[^\]\n]+(\]\])?/g, (link, end) =>
    end ? " ".repeat(link.length) : link,
  );
}
