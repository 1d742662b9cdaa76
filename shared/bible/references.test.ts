import { expect, test } from "vitest";
import { BOOKS } from "./books";
import type { VerseRef } from "./records";
import { createBibleRefParser } from "./references";

const parser = createBibleRefParser(BOOKS);

const JOHN_3 = { book: "John", chapter: 3 };
const JOHN_3_16 = { ...JOHN_3, verse: 16 };
const JOHN_4_8 = { book: "John", chapter: 4, verse: 8 };
const FIRST_JOHN_4_8 = { book: "1 John", chapter: 4, verse: 8 };
const GENESIS_1_1 = { book: "Genesis", chapter: 1, verse: 1 };
const SONG_2_4 = { book: "Song of Solomon", chapter: 2, verse: 4 };

// ‹ and › stand around what each match covers. They are taken out before the text is scanned.
test.each<[text: string, ...refs: VerseRef[]]>([
  ["‹Jn. 3:16›, ‹Jhn 3:16›, ‹JOHN 3:16›", JOHN_3_16, JOHN_3_16, JOHN_3_16],
  ["john 3:16, xJohn 3:16, _John 3:16"],
  ["‹1 John 4:8›, ‹1John 4:8›", FIRST_JOHN_4_8, FIRST_JOHN_4_8],
  ["‹1st John 4:8›, ‹First  John 4:8›", FIRST_JOHN_4_8, FIRST_JOHN_4_8],
  ["first ‹John 4:8›, I ‹John 4:8›, 4 ‹John 4:8›", JOHN_4_8, JOHN_4_8, JOHN_4_8],
  ["‹Song of Solomon 2:4›, ‹Song of Songs 2:4›", SONG_2_4, SONG_2_4],
  ["See ‹John 3:16›. In ‹Genesis 1:1›", JOHN_3_16, GENESIS_1_1],
  ["(‹John 3:16›) and [[‹John 3:16›]]", JOHN_3_16, JOHN_3_16],
  ["Chapter 3 of ‹John 3:16›", JOHN_3_16],
  ["‹Gen 1:1-2:3›", { ...GENESIS_1_1, endChapter: 2, endVerse: 3 }],
  ["‹Gen 1:1 – 3›", { ...GENESIS_1_1, endVerse: 3 }],
  ["‹John 3:16-3:18›", { ...JOHN_3_16, endChapter: 3, endVerse: 18 }],
  ["‹John 3:16-16›", { ...JOHN_3_16, endVerse: 16 }],
  ["John 3:18-16, John 3:16-3:14, John 3:16-2:1"],
  ["‹Ps 23›", { book: "Psalms", chapter: 23 }],
  ["‹John 3› and, ‹John 3›., ‹John 3›:, ‹John 3›-5", JOHN_3, JOHN_3, JOHN_3, JOHN_3],
  ["John 3 16, John 3 The, John 1234"],
  ["John ‹1 John 4:8›", FIRST_JOHN_4_8],
  ["‹John 3:123›4", { ...JOHN_3, verse: 123 }],
  ["# Ruth\n\n1. Loss\n\nRuth\n1. Loss\n\nJohn\n\n3:16"],
  ["Grace\n\n‹First\nJohn 4:8›, Grace\n‹John 3›", FIRST_JOHN_4_8, JOHN_3],
])("finds in %j", (marked, ...refs) => {
  const matches = Array.from(marked.matchAll(/‹(.*?)›/gs), ({ index, 1: covered = "" }, i) => {
    const start = index - 2 * i;
    return { start, end: start + covered.length, ref: refs[i] };
  });
  expect(parser.scan(marked.replace(/[‹›]/g, ""))).toEqual(matches);
});

test.each<[text: string, ref: VerseRef | null]>([
  [" see John 3:16 and Rom 8:28 ", JOHN_3_16],
  ["Chapter 3 of John 3:16", null],
  ["Grace", null],
])("reads %j by its first candidate alone", (text, ref) => {
  expect(parser.parse(text)).toEqual(ref);
});

test.each([
  ["capitals", "A"],
  ["short words", "A "],
  ["books that never end", "A of "],
  ["brackets", "[["],
  ["numbers before books", "1 "],
  ["ranges that run backwards", "John 3:18-16 "],
  ["blanks behind a chapter", `John 3${" ".repeat(100_000)}`],
  ["blanks behind a verse", `John 3:16${" ".repeat(100_000)}`],
])("reads a long line of %s in no time", (_name, part) => {
  const text = part.repeat(200_000 / part.length);
  const begun = performance.now();
  parser.scan(text);
  expect(performance.now() - begun).toBeLessThan(1000);
});
