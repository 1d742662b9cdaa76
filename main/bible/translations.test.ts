/*
 * Tests which file answers for a translation, and what is listed, with real files in a new folder
 * for each test. The built-in text is written beforehand, and a test adds packs, a registry or
 * damage before it asks. A verse's text is the label of its file, so the answer itself shows where
 * it was read. What was loaded is kept between calls, which is why the order of writing, asking
 * and forgetting matters.
 */
import { mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { makeTemporaryFolder } from "../../test/harness/temporary-folder";
import { setAppFolders } from "../frame/folders";
import {
  BUNDLED_TRANSLATION_ID,
  invalidateTranslationCache,
  listAvailableTranslations,
  translationDisplayId,
} from "./translations";
import { listAllVerses, lookupChapter, lookupVerse } from "./verses";

const BUILT_IN = "program/bible/kjv.json";
const kjv = {
  id: BUNDLED_TRANSLATION_ID,
  name: "King James Version",
  abbrev: "KJV",
  source: "bundled",
  ready: true,
};

const log = vi.spyOn(console, "error").mockImplementation(() => {});
let folder = "";

beforeEach(async () => {
  log.mockClear();
  folder = await makeTemporaryFolder();
  setAppFolders({ userData: folder, documents: folder, resources: join(folder, "program") });
  // The cache knows translations by id alone and would answer with the text of the previous test's
  // folder.
  invalidateTranslationCache();
  await write(BUILT_IN, translation("KJV"));
});

test("answers from the built-in text for a translation that isn't there, and says so", async () => {
  await write("resources/bible/bible.asv.json", translation("ASV"));
  await write("resources/secret.json", translation("Secret"));
  expect(lookupVerse("Ruth", 1, 1, "Asv")?.text).toBe("ASV");
  // "web" has no file, ids with a slash of either kind are refused before a path is made from
  // them, and an empty or absent id means the built-in text.
  for (const id of ["web", "../../resources/secret", "..\\secret", "", undefined]) {
    expect(lookupVerse("Ruth", 1, 1, id)).toMatchObject({ text: "KJV", translation: "KJV" });
  }
});

test("tries a damaged translation again only when the packs have changed", async () => {
  await write("resources/bible/bible.asv.json", '{"translation": "ASV", "books": {');
  expect(translationDisplayId("asv")).toBe("KJV");
  expect(log.mock.lastCall?.[0]).toBe("[bible] failed to load translation data at");

  await write("resources/bible/bible.asv.json", translation("ASV"));
  // The failure was remembered as `null`, so the mended file is not read yet.
  expect(translationDisplayId("asv")).toBe("KJV");
  invalidateTranslationCache();
  expect(translationDisplayId("asv")).toBe("ASV");
});

test.each([
  ["null", null],
  ["no label", { books: {} }],
  ["a number for its label", { translation: 5, books: {} }],
  ["no books", { translation: "KJV" }],
  ["null for its books", { translation: "KJV", books: null }],
])("an installed text for the built-in one gives way when it holds %s", async (_what, payload) => {
  // Each of these is valid JSON, even `null`, but fails the check of its shape, so the built-in
  // file is read instead.
  await write("resources/bible/bible.kjv.json", payload);
  expect(translationDisplayId()).toBe("KJV");
});

test("an installed text takes the place of the built-in one under its name", async () => {
  const file = "resources/bible/bible.kjv.json";
  await write(file, { ...translation("King James, revised"), abbrev: "KJR" });
  await writeRegistry([pack("bible.kjv", { name: "Revised", filePath: file })]);
  expect(lookupVerse("Ruth", 1, 1)?.text).toBe("King James, revised");
  // The pack is passed over because "kjv" is already listed. Name and source stay those of the
  // built-in entry, while the abbreviation comes from the text that was loaded.
  expect(listAvailableTranslations()).toEqual([{ ...kjv, abbrev: "KJR" }]);

  // The list looks for this file at every call, so the pack now gets its own entry without the
  // cache being cleared.
  await rm(join(folder, BUILT_IN));
  expect(listAvailableTranslations()).toEqual([{ ...kjv, name: "Revised", source: "installed" }]);
});

test("reads the built-in text by its books, and for all verses the words alone", async () => {
  // Once text.json can be read, kjv.json is left alone and each book comes from its own file.
  await write("program/bible/kjv/text.json", translation("Words"));
  await write("program/bible/kjv/Ruth.json", translation("Ruth"));
  await write("program/bible/kjv/Joel.json", { translation: "KJV", books: { Joel: [["Joel"]] } });
  // Only the last book is kept, so the second "Ruth" is read anew after "Joel".
  for (const book of ["Ruth", "Joel", "Ruth"]) expect(lookupVerse(book, 1, 1)?.text).toBe(book);
  // There is no file for Amos, which gives an empty chapter and no error.
  expect(lookupChapter("Amos", 1)).toEqual([]);
  expect(listAllVerses().map(({ text }) => text)).toEqual(["Words"]);
  expect(translationDisplayId()).toBe("Words");
});

test("names a translation in one line, whatever its file says", async () => {
  await write("resources/bible/bible.asv.json", translation(`ASV\n\n# ${"A".repeat(100)}`));
  // Each run of white space becomes one space, and the label is cut at 60 characters: "ASV # "
  // takes 6 and leaves 54 for the letters.
  expect(lookupVerse("Ruth", 1, 1, "asv")?.translation).toMatch(/^ASV # A{54}$/);
});

test("has empty answers when no text can be read", async () => {
  await write(BUILT_IN, "cut o");
  expect(lookupVerse("Ruth", 1, 1)).toBeNull();
  expect(lookupChapter("Ruth", 1, "asv")).toEqual([]);
  expect(listAllVerses()).toEqual([]);
  // Without any text there is no label, so the id itself is shown in capitals.
  expect(translationDisplayId("asv")).toBe("ASV");
  expect(listAvailableTranslations()).toEqual([{ ...kjv, ready: false }]);
});

test("lists the installed translations once each, in the registry's order", async () => {
  await write("resources/bible/bible.web.json", translation("WEB"));
  // Left out are the pack without a file, the lexicon, "WEB", which is "web" again once in lower
  // case, and "bible.KJV", which the built-in entry already covers.
  await writeRegistry([
    pack("bible.Web", { name: "World English" }),
    pack("bible.gone", { filePath: "gone.json" }),
    pack("lexicon.web", { kind: "lexicon" }),
    pack("bible.asv"),
    pack("WEB"),
    pack("bible.KJV"),
  ]);
  expect(listAvailableTranslations()).toEqual([
    kjv,
    { id: "web", name: "World English", abbrev: "WEB", source: "installed", ready: true },
    { id: "asv", name: "A pack", abbrev: "ASV", source: "installed", ready: true },
  ]);
});

test("keeps what it has listed when the registry is broken further on", async () => {
  // Reading the kind of the `null` entry throws, which ends the loop: "asv" is already in the
  // list, and "web" is never reached.
  await writeRegistry([pack("bible.asv"), null, pack("bible.web")]);
  expect(listAvailableTranslations().map(({ id }) => id)).toEqual(["kjv", "asv"]);
  expect(log.mock.lastCall?.[0]).toBe("[bible] failed to enumerate installed translations");

  await write("resources/registry.json", '{"version": 1, "packs":');
  expect(listAvailableTranslations()).toEqual([kjv]);
});

test.each([
  ["of another version", { version: 2, packs: { "bible.asv": pack("bible.asv") } }],
  ["without packs", { version: 1 }],
  ["null", null],
])("a registry %s lists no pack", async (_what, registry) => {
  await write("resources/registry.json", registry);
  expect(listAvailableTranslations()).toEqual([kjv]);
});

/** A translation whose one verse, Ruth 1:1, is its label. */
function translation(label: string) {
  // The outer list holds chapters and the inner one verses, so the label stands at chapter 1,
  // verse 1.
  return { translation: label, books: { Ruth: [[label]] } };
}

function pack(id: string, fields: object = {}) {
  // The built-in file serves as the default because a pack is listed only if its file exists; its
  // content is not looked at.
  return { id, kind: "bible", name: "A pack", filePath: BUILT_IN, ...fields };
}

/** `filePath` is relative to the test's folder. */
async function writeRegistry(packs: ({ id: string; filePath: string } | null)[]): Promise<void> {
  // Keys that are not whole numbers keep their order in an object, and with it the order of the
  // packs.
  const installed = packs.map((pack, i) => [
    `pack ${i}`,
    pack && { ...pack, filePath: join(folder, pack.filePath) },
  ]);
  await write("resources/registry.json", { version: 1, packs: Object.fromEntries(installed) });
}

async function write(path: string, content: unknown): Promise<void> {
  const file = join(folder, path);
  await mkdir(dirname(file), { recursive: true });
  // A string is written as it stands, which lets a test store JSON that is cut off.
  await writeFile(file, typeof content === "string" ? content : JSON.stringify(content));
}
