/*
 * Asks a started program for verses and word explanations through window.api, the way its own
 * pages do. The first test needs nothing but the built-in translation. The second looks up the
 * same words before and after a lexicon is put into the user data folder, without a restart in
 * between, so the running program has to take up the new pack.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readStrongs } from "../../scripts/bible/strongs-source";
import { startProgram } from "../harness/program";

test("the window reads the built-in Bible", async () => {
  const { page } = await startProgram();
  const answers = await page.evaluate(async () => {
    const { bible } = window.api;
    // The first chapter of Genesis ends with verse 31, so this range crosses into the next chapter
    // and holds two verses.
    const range = { book: "Gen", chapter: 1, verse: 31, endChapter: 2, endVerse: 1 };
    const all = await bible.getAllVerses();
    // The whole list of verses stays in the page, and only its length and last entry cross over to
    // the test. The single verse is asked for by a short book name and a translation that isn't
    // there, and must still come from the KJV.
    return {
      translations: (await bible.listTranslations()).map(({ abbrev, ready }) => [abbrev, ready]),
      chapter: (await bible.getChapter("Ruth", 1)).length,
      verse: await bible.getVerse("1sam", 1, 28, "not-installed"),
      range: (await bible.getVerseRange(range)).map(({ chapter, verse }) => [chapter, verse]),
      all: all.length,
      last: all.at(-1),
    };
  });
  expect(answers).toEqual({
    translations: [["KJV", true]],
    chapter: 22,
    verse: expect.objectContaining({ book: "1 Samuel", translation: "KJV" }),
    range: [
      [1, 31],
      [2, 1],
    ],
    all: 31_102,
    last: {
      book: "Revelation",
      chapter: 22,
      verse: 21,
      text: "The grace of our Lord Jesus Christ be with you all. Amen.",
      translation: "KJV",
    },
  });
});

test("an installed lexicon explains the words of a verse", async () => {
  const { page, folders } = await startProgram();
  // Gives one answer for each number, in the order of the verse. Notes and segments without a
  // number add nothing, and a number without an entry gives undefined.
  const lookUpWords = () =>
    page.evaluate(async () => {
      const { bible, lexicon } = window.api;
      const segments = (await bible.getVerse("Genesis", 1, 1))?.segments ?? [];
      const numbers = segments.flatMap((segment) =>
        segment.t === "note" ? [] : (segment.strong ?? []),
      );
      const entries = await lexicon.lookupMany(numbers);
      return numbers.map((number) => entries[number]?.translit);
    });
  // Six times undefined, not an empty list: the verse has its numbers even when no lexicon
  // explains them.
  expect(await lookUpWords()).toEqual(Array(6).fill(undefined));

  const resources = join(folders.userData, "resources");
  await mkdir(join(resources, "lexicon"), { recursive: true });
  const file = join(resources, "lexicon/lexicon.strongs-hebrew.json");
  await writeFile(file, JSON.stringify(readStrongs("hebrew")));
  const pack = { id: "lexicon.strongs-hebrew", kind: "lexicon", filePath: file };
  const registry = { version: 1, packs: { [pack.id]: pack } };
  // Written last, so that the registry never names a file that isn't there yet.
  await writeFile(join(resources, "registry.json"), JSON.stringify(registry));
  expect(await lookUpWords()).toEqual([
    "rê'shîyth",
    "'ĕlôhîym",
    "bârâ'",
    "shâmayim, shâmeh",
    "'êth",
    "'erets",
  ]);
});
