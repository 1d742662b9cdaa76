import type { BibleBook, VerseRef } from "./records";
import { VERSE_COUNTS } from "./verse-counts";

/** A reference and where it stands in the text that was scanned. */
export interface BibleRefMatch {
  /** Where the book's name or its number begins: past "[[" and past words such as "See". */
  start: number;
  /** Just past the last digit. */
  end: number;
  ref: VerseRef;
}

/** Reads references as people write them ("1 Cor 13:4-7", "Ps 23"), for one table of books. */
export interface BibleRefParser {
  /** What the text's first candidate says; `null` without one, and where it is no reference. */
  parse(text: string): VerseRef | null;
  /** Every reference in the text. Code, links and front matter are read like any other text. */
  scan(text: string): BibleRefMatch[];
}

export function createBibleRefParser(books: readonly BibleBook[]): BibleRefParser {
  const lookup = buildBookLookup(books);
  const nextCandidate = (text: string, from: number) => {
    BIBLE_REF_RE.lastIndex = from;
    return BIBLE_REF_RE.exec(text);
  };

  return {
    parse(text) {
      const candidate = nextCandidate(text.trim(), 0);
      return candidate && (materialise(candidate, lookup)?.ref ?? null);
    },

    scan(text) {
      const matches: BibleRefMatch[] = [];
      let candidate = nextCandidate(text, 0);
      while (candidate) {
        const { index, 0: written } = candidate;
        const found = materialise(candidate, lookup);
        if (found) {
          const brackets = written.startsWith("[[") ? 2 : 0;
          const end = index + written.length;
          matches.push({ start: index + brackets + found.bookOffset, end, ref: found.ref });
          candidate = nextCandidate(text, end);
        } else {
          // A reference may begin within what was refused: "Chapter 3 of John 3:16".
          candidate = nextCandidate(text, index + 1);
        }
      }
      return matches;
    },
  };
}

/**
 * A reference as people mean it. A book of one chapter has no third, so "Jude 3" is a verse. "Jude 1"
 * stays the chapter, as the program writes it so.
 */
export function asMeant(ref: VerseRef): VerseRef {
  const { book, chapter, verse } = ref;
  const isVerse = verse === undefined && chapter > 1 && VERSE_COUNTS[book]?.length === 1;
  return isVerse ? { book, chapter: 1, verse: chapter } : ref;
}

/** What a text says that is a reference and nothing else, such as a link's "John 3:16". */
export function readReference(text: string, parser: BibleRefParser): VerseRef | null {
  const [match] = parser.scan(text);
  return match?.start === 0 && match.end === text.length ? asMeant(match.ref) : null;
}

const PREFIX = /\d\s?|(?:1st|2nd|3rd|First|Second|Third)\s/.source;
// "Song of Solomon", and up to two words more: "See First Samuel"
const WORDS = /[A-Z][A-Za-z]*\.?(?:\s+of\s+[A-Z][A-Za-z]*)?(?:\s+[A-Z][A-Za-z]*\.?){0,2}/.source;
const VERSES = /:(?<verse>\d{1,3})(?:\s*[-–]\s*(?:(?<endChapter>\d{1,3}):)?(?<endVerse>\d{1,3}))?/
  .source;
// The number goes on, or belongs to the next book: "John 1 Peter 2:3"
const NO_CHAPTER_ALONE = /\s*\d|\s+[A-Z]/.source;

// Each piece can match a text in one way only, so the time stays in proportion on any text.
const BIBLE_REF_RE = new RegExp(
  String.raw`(?:\b|\[\[)(?<prefix>${PREFIX})?(?<words>${WORDS})\s+(?<chapter>\d{1,3})` +
    `(?:${VERSES}|(?!${NO_CHAPTER_ALONE}))`,
  "g",
);

/** Names and abbreviations in lower case, each with the canonical name. */
type BookLookup = Map<string, string>;

const DIGIT_ORDINAL_WORDS: Record<string, string> = { 1: "first", 2: "second", 3: "third" };
const DIGIT_ORDINAL_SHORT: Record<string, string> = { 1: "1st", 2: "2nd", 3: "3rd" };

function buildBookLookup(books: readonly BibleBook[]): BookLookup {
  const lookup: BookLookup = new Map();
  for (const { name, abbreviations } of books) {
    for (const key of [name, ...abbreviations]) lookup.set(key.toLowerCase(), name);
    const [, digit = "", rest = ""] = /^([1-3])\s+(.+)$/.exec(name.toLowerCase()) ?? [];
    if (digit === "") continue;
    lookup.set(`${DIGIT_ORDINAL_WORDS[digit]} ${rest}`, name);
    lookup.set(`${DIGIT_ORDINAL_SHORT[digit]} ${rest}`, name);
  }
  return lookup;
}

/** "1", "1st" and "First" give "1 ", as the canonical names begin. */
function normalisePrefix(written: string): string {
  const prefix = written.trim().toLowerCase();
  if (prefix === "") return "";
  const isOrdinal = (digit: string) =>
    DIGIT_ORDINAL_WORDS[digit] === prefix || DIGIT_ORDINAL_SHORT[digit] === prefix;
  return `${["1", "2", "3"].find(isOrdinal) ?? prefix} `;
}

/** The reference that a candidate names, and how far its book's first word is from the words' start. */
function materialise(
  { 0: written, groups = {} }: RegExpExecArray,
  lookup: BookLookup,
): { ref: VerseRef; bookOffset: number } | null {
  const { prefix = "", words = "" } = groups;
  // A heading "Ruth" with a numbered list below it names no chapter.
  const isTornApart = groups.verse === undefined ? /\n/ : /\n\s*\n/;
  if (isTornApart.test(written)) return null;
  const book = resolveBook(normalisePrefix(prefix), words, lookup);
  if (!book) return null;

  const ref: VerseRef = { book: book.name, chapter: Number(groups.chapter) };
  if (groups.verse !== undefined) ref.verse = Number(groups.verse);
  if (groups.endChapter !== undefined) ref.endChapter = Number(groups.endChapter);
  if (groups.endVerse !== undefined) ref.endVerse = Number(groups.endVerse);
  return runsBackwards(ref) ? null : { ref, bookOffset: book.offset };
}

function runsBackwards({ chapter, verse = 0, endChapter = chapter, endVerse }: VerseRef): boolean {
  if (endVerse === undefined) return false;
  return endChapter < chapter || (endChapter === chapter && endVerse < verse);
}

/**
 * The book that the words name, the longest name first: "Song of Solomon" before "Song". Words
 * before it ("See", "In") are passed over, unless a number stands before them.
 */
function resolveBook(
  prefix: string,
  written: string,
  lookup: BookLookup,
): { name: string; offset: number } | null {
  const words = written.split(/\s+/);
  const lastStart = prefix === "" ? words.length - 1 : 0;
  for (let start = 0; start <= lastStart; start++) {
    for (let end = words.length; end > start; end--) {
      const key = `${prefix}${words.slice(start, end).join(" ")}`.toLowerCase();
      const name = lookup.get(key) ?? lookup.get(key.replace(/\.$/, ""));
      if (name !== undefined) return { name, offset: computeTokenOffsets(written)[start] ?? 0 };
    }
  }
  return null;
}

function computeTokenOffsets(text: string): number[] {
  return Array.from(text.matchAll(/\S+/g), ({ index }) => index);
}
