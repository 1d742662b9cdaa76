import type { BibleBook } from "../../shared/bible/records";
import type { LinkIndex } from "../../shared/links/records";
import { basename } from "../../shared/paths";
import { getTargetReader, keyInBook, listVerseKeys } from "./cited-verses";
import type { InlineRefMap } from "./inline-refs";

/** A note or canvas that cites a verse. */
export interface VerseMention {
  path: string;
  name: string;
}

/** Who cites each verse: by book, then by `keyInBook`. */
export type VerseBacklinkMap = Map<string, Map<string, VerseMention[]>>;

/** Lists a file once under each verse, however often and in whatever form it cites it. */
export function computeVerseBacklinks(
  { fileMeta }: Pick<LinkIndex, "fileMeta">,
  books: readonly BibleBook[],
  inlineRefs: InlineRefMap | null,
): VerseBacklinkMap {
  const backlinks: VerseBacklinkMap = new Map();
  if (books.length === 0) return backlinks;

  const listMentions = (book: string, key: string) => {
    const verses = backlinks.get(book) ?? new Map<string, VerseMention[]>();
    const mentions = verses.get(key) ?? [];
    backlinks.set(book, verses.set(key, mentions));
    return mentions;
  };

  const readTarget = getTargetReader(books);
  for (const path of new Set([...fileMeta.keys(), ...(inlineRefs?.keys() ?? [])])) {
    const mention = { path, name: basename(path).replace(/\.md$/i, "") };
    const links = fileMeta.get(path)?.links ?? [];
    const linkedRefs = links.flatMap(({ target }) => readTarget(target) ?? []);
    for (const ref of [...linkedRefs, ...(inlineRefs?.get(path) ?? [])]) {
      for (const key of listVerseKeys(ref)) {
        const mentions = listMentions(ref.book, key);
        // The files come one after the other, so this one can only stand last.
        if (mentions.at(-1) !== mention) mentions.push(mention);
      }
    }
  }
  return backlinks;
}

export function getVerseNotes(
  backlinks: VerseBacklinkMap,
  book: string,
  chapter: number,
  verse: number,
): VerseMention[] {
  return backlinks.get(book)?.get(keyInBook(chapter, verse)) ?? [];
}
