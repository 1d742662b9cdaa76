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
        const match = materialise(candidate, lookup);
        if (match) matches.push(match);
        // A reference may begin within what was refused: "Chapter 3 of John 3:16".
        candidate = nextCandidate(text, match ? match.end : candidate.index + 1);
      }
      return matches;
    },
  };
}

/** What a text says that is a reference and nothing else, such as a link's "John 3:16". */
export function readReference(text: string, parser: BibleRefParser): VerseRef | null {
  const [match] = parser.scan(text);
  return match?.start === 0 && match.end === text.length ? match.ref : null;
}

// A number that ends a line counts in "1\nSamuel", but "Day 1\nJohn 3:16" is the Gospel.
const PREFIX = /(?<!\d[.:])\d(?!\nJ(?:oh|h)?n\b)\s?|(?:1st|2nd|3rd|First|Second|Third)\s/.source;
// "Song of Solomon", and up to two words more: "See First Samuel"
const WORDS = /[A-Z][A-Za-z]*\.?(?:\s+of\s+[A-Z][A-Za-z]*)?(?:\s+[A-Z][A-Za-z]*\.?){0,2}/.source;
// Like the verses of a book with one chapter, a range ends with its line: the next may be "- 3 things".
// "Romans 8:28 – 1 Peter 5:7" is none at all.
const RANGE =
  /[^\S\n]*[-–](?! [1-3] ?(?:Sam|Sm|Ki|Kgs|Chr|Cor|Thess|Th|Tim|Ti|Pet|Pt|Joh|Jhn|Jn)\w*\.? \d)[^\S\n]*/
    .source;
const VERSES = String.raw`:(?<verse>\d{1,3})(?:${RANGE}(?:(?<endChapter>\d{1,3}):)?(?<endVerse>\d{1,3}))?`;
// The number goes on, or belongs to the next book: "John 1 Peter 2:3", "Obadiah 1Ki 18:12"
const NO_CHAPTER_ALONE = /[^\S\n]*[\dA-Z]/.source;
// "Am 3. Mai", "Am 3.5." and "Am 3. war" are days of a German diary, "Read Am 3. Then pray" is Amos.
const GERMAN_DAY =
  /(?<=\bAm \d\d?)\.(?:\d| (?:[a-zäöü]|(?:Januar|Jänner|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)\b))/
    .source;

// Each piece can match a text in one way only, so the time stays in proportion on any text.
const BIBLE_REF_RE = new RegExp(
  String.raw`(?:\b|\[\[)(?<prefix>${PREFIX})?(?<words>${WORDS})\s+(?<chapter>\d{1,3})` +
    `(?:${VERSES}|(?!${NO_CHAPTER_ALONE}|${GERMAN_DAY}))`,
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

/** The reference that a candidate names. */
function materialise(candidate: RegExpExecArray, lookup: BookLookup): BibleRefMatch | null {
  const { index, input, 0: written, groups = {} } = candidate;
  const { prefix = "", words = "" } = groups;
  // A heading "Ruth" with a numbered list below it names no chapter.
  const isTornApart = groups.verse === undefined ? /\n/ : /\n\s*\n/;
  if (isTornApart.test(written)) return null;
  const book = resolveBook(prefix, words, lookup);
  if (!book) return null;

  const start = index + (written.startsWith("[[") ? 2 : 0) + book.offset;
  const end = index + written.length;
  const ref: VerseRef = { book: book.name, chapter: Number(groups.chapter) };
  if (groups.verse === undefined) return { start, ...asMeant(ref, input, end) };
  ref.verse = Number(groups.verse);
  if (groups.endChapter !== undefined) ref.endChapter = Number(groups.endChapter);
  if (groups.endVerse !== undefined) ref.endVerse = Number(groups.endVerse);
  return runsBackwards(ref) ? null : { start, end, ref };
}

const LAST_VERSE_RE = new RegExp(String.raw`${RANGE}(\d{1,3})(?![\d:])`, "y");

/**
 * What a number without a verse means, and where that ends. A book of one chapter has no third: "Jude 3"
 * is a verse, and "Jude 3–4" are two. "Jude 1" stays the chapter, as the program writes it so.
 */
function asMeant(ref: VerseRef, text: string, end: number): Omit<BibleRefMatch, "start"> {
  const { book, chapter: verse } = ref;
  if (VERSE_COUNTS[book]?.length !== 1) return { end, ref };
  LAST_VERSE_RE.lastIndex = end;
  const [range = "", last = "0"] = LAST_VERSE_RE.exec(text) ?? [];
  const endVerse = Number(last);
  if (endVerse <= verse) return { end, ref: verse > 1 ? { book, chapter: 1, verse } : ref };
  return { end: end + range.length, ref: { book, chapter: 1, verse, endVerse } };
}

function runsBackwards({ chapter, verse = 0, endChapter = chapter, endVerse }: VerseRef): boolean {
  if (endVerse === undefined) return false;
  return endChapter < chapter || (endChapter === chapter && endVerse < verse);
}

/**
 * The book right before the chapter, in as many words as it can have, and where it begins in what was
 * written. A name that ends the sentence before is none: "the life of Job. James 5:11". Only where no
 * book stands there it is the first that is named: "Genesis Chapter 3".
 */
function resolveBook(
  prefix: string,
  written: string,
  lookup: BookLookup,
): { name: string; offset: number } | null {
  const words = Array.from(written.matchAll(/\S+/g));
  const find = (start: number, end: number) => {
    const key = words.slice(start, end).join(" ").toLowerCase();
    const whole = start === 0 ? normalisePrefix(prefix) + key : key;
    const name = lookup.get(whole) ?? lookup.get(whole.replace(/\.$/, ""));
    const offset = start === 0 ? 0 : prefix.length + (words[start]?.index ?? 0);
    return name === undefined ? null : { name, offset };
  };

  for (let start = 0; start < words.length; start++) {
    const book = find(start, words.length);
    if (book) return book;
  }
  const lastStart = prefix === "" ? words.length - 1 : 0;
  for (let start = 0; start <= lastStart; start++) {
    for (let end = words.length - 1; end > start; end--) {
      const book = find(start, end);
      if (book) return beginsBook(words.at(-1)?.[0] ?? "", lookup) ? null : book;
    }
  }
  return null;
}

/** "Ezra Ne 8:4" is in another book, though in no abbreviation that is known here. */
function beginsBook(word: string, lookup: BookLookup): boolean {
  const start = word.toLowerCase().replace(/\.$/, "");
  return Array.from(lookup.keys()).some((name) => name.startsWith(start));
}
