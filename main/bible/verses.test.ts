/*
 * Checks how book names are resolved and how verses are found singly, by chapter, by range and as
 * a full list. Two small translations are written as JSON into a temporary folder first: the one
 * that is read when a lookup names none, and "short", with gaps and malformed cells. In the first,
 * each text is the verse's own place, so comparing texts shows which verses came back. The app
 * folders are set before the files are written, and the lookups run against them.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import type { VerseRef } from "../../shared/bible/records";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import {
  canonicalize,
  getChapter,
  getVerse,
  listAllVerses,
  lookupChapter,
  lookupVerse,
  lookupVerseRange,
} from "./verses";

/** Every verse's text is its place, such as "1:31". */
const numberedChapter = (chapter: number, length: number) =>
  Array.from({ length }, (_, i) => `${chapter}:${i + 1}`);

/**
 * Has a valid value for each mark that `toBibleVerse` passes on, so a lookup must return it
 * unchanged, with the place added.
 */
const markedVerse = {
  text: "LORD, hear",
  segments: [
    { t: "nd", v: "LORD", strong: "H3068" },
    { t: "text", v: ", hear" },
    { t: "note", id: "n1" },
  ],
  paragraph: "start",
  poetry: 2,
  heading: "A Prayer",
  notes: [{ id: "n1", text: "1.1 hear: or, answer" }],
};
/**
 * Leaves nothing but its text: "" and 0 say nothing, `segments` is no list, and an empty `notes`
 * has no footnote in it.
 */
const emptyMarks = {
  text: "Selah",
  segments: "",
  paragraph: "",
  poetry: 0,
  heading: "",
  notes: [],
};

/**
 * Segments stand or fall together: one bad entry drops the whole list, and the plain text remains.
 * Notes are sifted one by one, but neither of these has both an id and a text, so here too the key
 * goes.
 */
const damagedMarks = {
  text: "Selah",
  segments: [null, { t: "text", v: {} }, { t: "text", v: "Selah" }, { t: "note" }],
  notes: [null, { id: "n1" }],
};

beforeAll(async () => {
  const folder = await makeTemporaryFolder("file");
  setAppFolders({ userData: folder, documents: folder, resources: join(folder, "program") });
  const write = async (path: string, payload: unknown) => {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), JSON.stringify(payload));
  };
  await write("program/bible/kjv.json", {
    translation: "KJV",
    books: { Genesis: [numberedChapter(1, 31), numberedChapter(2, 25)] },
  });
  // Jude has a second chapter that `BOOKS` doesn't count, Haggai's first chapter and the whole of
  // Joel are text where a list belongs, and "ruth" differs from the canonical name by its case.
  await write("resources/bible/bible.short.json", {
    translation: "Short",
    books: {
      Jude: [["first", null, "third", { text: 4 }], ["beyond the table"]],
      Haggai: ["no list", [markedVerse, emptyMarks, damagedMarks]],
      ruth: [["not under its name"]],
      Joel: "no list",
    },
  });
});

// Only case and white space are evened out, and `\s` covers the no-break space too. The rest must
// match a known name or abbreviation exactly, so a full stop or a missing space is enough to fail.
test.each([
  ["  1  sAMUEL\n", "1 Samuel"],
  ["1sam", "1 Samuel"],
  ["psalm", "Psalms"],
  ["Song of\u00a0Songs", "Song of Solomon"],
  ["JUD", "Jude"],
  ["1Samuel", undefined],
  ["Gen.", undefined],
  ["Revelations", undefined],
  ["", undefined],
])("%j is the book %s", (name, book) => {
  expect(canonicalize(name)?.name).toBe(book);
});

/**
 * `numbers(1, 26, 28)` builds "1:1" to "1:28" and drops the first 25, which leaves "1:26", "1:27"
 * and "1:28".
 */
const numbers = (chapter: number, first: number, last: number) =>
  numberedChapter(chapter, last).slice(first - 1);

// Without a verse the end of the reference is ignored, so the first row gives all 31 verses. The
// rows with 9e15 finish only because the walk goes over stored chapters and doesn't count up to
// the end. From chapter -9e15, chapter 1 is not the starting one, so it begins at verse 1 and not
// at 5.
test.each<[string, Omit<VerseRef, "book">, string[]]>([
  ["a chapter", { chapter: 1, endChapter: 2, endVerse: 3 }, numbers(1, 1, 31)],
  ["a verse", { chapter: 1, verse: 26 }, ["1:26"]],
  ["a range", { chapter: 1, verse: 26, endVerse: 28 }, numbers(1, 26, 28)],
  [
    "a range into the next chapter",
    { chapter: 1, verse: 30, endChapter: 2, endVerse: 3 },
    ["1:30", "1:31", "2:1", "2:2", "2:3"],
  ],
  [
    "a range to the end of the next chapter",
    { chapter: 1, verse: 30, endChapter: 2 },
    ["1:30", "1:31", ...numbers(2, 1, 25)],
  ],
  ["a range to the chapter's end", { chapter: 1, verse: 30, endChapter: 1 }, ["1:30", "1:31"]],
  ["what there is of a range", { chapter: 1, verse: 29, endVerse: 40 }, numbers(1, 29, 31)],
  ["no verses backwards", { chapter: 1, verse: 28, endVerse: 26 }, []],
  ["no chapters backwards", { chapter: 2, verse: 1, endChapter: 1 }, []],
  ["a mistyped end verse", { chapter: 2, verse: 25, endVerse: 9e15 }, ["2:25"]],
  ["a mistyped end chapter", { chapter: 2, verse: 25, endChapter: 9e15 }, ["2:25"]],
  ["a mistyped chapter", { chapter: -9e15, verse: 5, endChapter: 1, endVerse: 1 }, ["1:1"]],
])("finds %s", (_name, ref, texts) => {
  const verses = lookupVerseRange({ book: "gen", ...ref });
  expect(verses.map(({ text }) => text)).toEqual(texts);
  // The texts double as places, so this catches a right text under a wrong chapter or verse
  // number.
  expect(verses.map(({ chapter, verse }) => `${chapter}:${verse}`)).toEqual(texts);
});

test("keeps the place of a verse that the translation leaves out", () => {
  const jude = { book: "Jude", chapter: 1, translation: "Short" };
  // `null` and a text that is a number become empty verses, as dropping them would move "third"
  // from verse 3 to 2. Asked for singly, such a verse is `null`, just like one past the chapter's
  // end.
  expect(lookupChapter("jud", 1, "SHORT")).toEqual([
    { ...jude, verse: 1, text: "first" },
    { ...jude, verse: 2, text: "" },
    { ...jude, verse: 3, text: "third" },
    { ...jude, verse: 4, text: "" },
  ]);
  expect(getVerse("Jude", 1, 3, "short")).toEqual({ text: "third" });
  expect(lookupVerse("Jude", 1, 2, "short")).toBeNull();
  expect(lookupVerse("Jude", 1, 5, "short")).toBeNull();
});

test("hands on the marks of a verse that say something", () => {
  const haggai = { book: "Haggai", chapter: 2, translation: "Short" };
  // Strict equality also fails on a key that is there but undefined, so a mark that says nothing
  // has to be absent.
  expect(lookupChapter("Hag", 2, "short")).toStrictEqual([
    { ...haggai, verse: 1, ...markedVerse },
    { ...haggai, verse: 2, text: "Selah" },
    { ...haggai, verse: 3, text: "Selah" }, // words would be missing with one segment alone
  ]);
});

test("lists all verses of the books and chapters that the table has", () => {
  const [first, ...others] = listAllVerses("short");
  expect(first).toStrictEqual({
    book: "Haggai",
    chapter: 2,
    verse: 1,
    text: "LORD, hear",
    translation: "Short",
  });
  // The order is that of `BOOKS`, not of the file, where Jude comes first. Jude's "beyond the
  // table" is cut off, and its gaps stay as empty texts.
  expect(others.map(({ text }) => text)).toEqual(["Selah", "Selah", "first", "", "third", ""]);
});

// Chapters are read at index `chapter - 1`, so 0, 1.5 and NaN look at -1, 0.5 and NaN, where a
// list holds nothing.
test.each([
  ["Ruth", 1],
  ["Joel", 1],
  ["Haggai", 1],
  ["Haggai", 3],
  ["Haggai", 0],
  ["Haggai", 1.5],
  ["Haggai", Number.NaN],
])("finds nothing in %s %d", (book, chapter) => {
  expect(getChapter(book, chapter, "short")).toBeNull();
  expect(lookupChapter(book, chapter, "short")).toEqual([]);
  expect(lookupVerse(book, chapter, 1, "short")).toBeNull();
  expect(lookupVerseRange({ book, chapter, verse: 1 }, "short")).toEqual([]);
});

// A wrong type throws and doesn't pass for an empty result. "Gen 1" has no `book`, so
// `canonicalize` gets undefined and fails at `toLowerCase`.
test.each<[string, () => unknown]>([
  ["a number for a book", () => lookupVerse(5 as never, 1, 1)],
  ["no reference", () => lookupVerseRange(undefined as never)],
  ["a text for a reference", () => lookupVerseRange("Gen 1" as never)],
  ["a number for a translation", () => lookupChapter("Genesis", 1, 0 as never)],
])("fails when given %s", (_what, lookUp) => {
  expect(lookUp).toThrow();
});
