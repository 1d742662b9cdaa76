import { expect, test } from "vitest";
import { BOOKS } from "./books";
import type { VerseRef } from "./records";
import { createBibleRefParser } from "./references";
import { formatVerseSpec } from "./verse-texts";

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
])("finds in %j", (marked, ...refs) => {
  const matches = Array.from(marked.matchAll(/‹(.*?)›/gs), ({ index, 1: covered = "" }, i) => {
    const start = index - 2 * i;
    return { start, end: start + covered.length, ref: refs[i] };
  });
  expect(parser.scan(marked.replace(/[‹›]/g, ""))).toEqual(matches);
});

// The same for real sentences and outlines, with the references as the program writes them.
test.each([
  // a name before the reference
  ["We read it in the life of Job. ‹James 5:11› praises him.", "James 5:11"],
  ["She was like Ruth. ‹Matthew 1:5› names her.", "Matthew 1:5"],
  ["So Paul wrote to the Romans. ‹Genesis 15:6› says it first.", "Genesis 15:6"],
  ["The lame man met Peter and John ‹Acts 3:1›", "Acts 3:1"],
  ["as in 1 John. ‹James 5:11› and in John. ‹1 John 4:8›", "James 5:11; 1 John 4:8"],
  ["Solomon wrote the Song. ‹Song of Solomon 2:4›", "Song of Solomon 2:4"],
  ["‹Genesis Chapter 3›, but not Ezra Ne 8:4", "Genesis 3"],
  ["‹Gen 15:6› and 4:1 ‹John 1:1›", "Genesis 15:6; John 1:1"],
  ["Son of Obadiah ‹1Ki 18:12›", "1 Kings 18:12"],

  // the end of a line
  ["## Ruth\n‹Matthew 1:5›\n## Day 1\n‹John 3:16›", "Matthew 1:5; John 3:16"],
  ["## ‹Psalm 23›\nThe Lord is my shepherd.\n- Ruth\n- ‹Joel 1›", "Psalms 23; Joel 1"],
  ["## ‹John 3:16›\n- 3 things to note", "John 3:16"],
  ["‹John 3:16›\n- 20 minutes of silence", "John 3:16"],
  ["‹John 1›\n‹John 2›\n‹1 John 3›\n4 questions", "John 1; John 2; 1 John 3"],
  ["to the ‹Romans\n8:28› and ‹First\nJohn 4:8›", "Romans 8:28; 1 John 4:8"],
  ["from ‹1\nSamuel 3:4›", "1 Samuel 3:4"],
  ["# Ruth\n\n1. Loss\n\nRuth\n1. Loss\n\nJohn\n\n3:16", ""],

  // ranges and books of one chapter
  ["‹Romans 8:28› – ‹1 Peter 5:7›", "Romans 8:28; 1 Peter 5:7"],
  ["‹Jude 24–25›, ‹Philemon 8 - 16›", "Jude 1:24-25; Philemon 1:8-16"],
  ["‹3 John 9-10›, ‹Obadiah 1-4›", "3 John 1:9-10; Obadiah 1:1-4"],
  ["‹Jude 3›, ‹Jude 1›, ‹Jude 9›-4", "Jude 1:3; Jude 1; Jude 1:9"],
  ["## ‹Jude 3›\n- 4 points", "Jude 1:3"],

  // German days
  ["Am 3. Mai, am Abend. Am 3.5. und Am 4. war ich in Ulm.", ""],
  ["Read ‹Am 3›. Then pray. ‹Am 5:24›", "Amos 3; Amos 5:24"],
])("finds in %j", (marked, refs) => {
  const text = marked.replace(/[‹›]/g, "");
  const matches = parser.scan(text);
  expect(matches.map(({ ref }) => formatVerseSpec(ref)).join("; ")).toBe(refs);
  const covered = matches.map(({ start, end }) => text.slice(start, end));
  expect(covered).toEqual(Array.from(marked.matchAll(/‹(.*?)›/gs), ([, covered]) => covered));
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
