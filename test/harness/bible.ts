/*
 * Answers the window's Bible calls in the test's own process, by way of the main process's lookup
 * functions. The app folders are set first; after that each verse call looks up its verses and
 * hands them to translate with the requested id.
 */
import { join } from "node:path";
import { listAvailableTranslations } from "../../main/bible/translations";
import { listAllVerses, lookupChapter, lookupVerseRange } from "../../main/bible/verses";
import { setAppFolders } from "../../main/frame/folders";
import { PROJECT } from "../../scripts/project.mjs";
import { BOOKS } from "../../shared/bible/books";
import type { PlainVerse, TranslationInfo } from "../../shared/bible/records";
import type { Api } from "../../shared/bridge-contract";

const LOUD: TranslationInfo = {
  id: "loud",
  name: "The same in capitals",
  abbrev: "LOUD",
  source: "installed",
  ready: true,
};

/**
 * The Bible for `mountComponent`: the built-in text, and a second translation, "loud", that has it in
 * capitals.
 */
export function playBible(): Partial<Api["bible"]> {
  const nowhere = join(PROJECT, "test", "no-such-folder");
  setAppFolders({ userData: nowhere, documents: nowhere, resources: join(PROJECT, "resources") });
  return {
    listBooks: async () => BOOKS,
    listTranslations: async () => [...listAvailableTranslations(), LOUD],
    getChapter: async (book, chapter, id) => translate(lookupChapter(book, chapter), id),
    getVerseRange: async (ref, id) => translate(lookupVerseRange(ref), id),
    // Reads "kjv" whatever id is asked for, and leaves it to translate to make "loud" out of that.
    getAllVerses: async (id, book) => translate(listAllVerses("kjv", book), id),
  };
}

function translate<Verse extends PlainVerse>(verses: Verse[], id?: string): Verse[] {
  // Another id, or none, gets the same array back; for "loud" each verse is copied, so the
  // looked-up ones keep their text.
  if (id !== LOUD.id) return verses;
  return verses.map((verse) => ({
    ...verse,
    text: verse.text.toUpperCase(),
    segments: undefined, // they would say it as it was
    translation: LOUD.abbrev,
  }));
}
