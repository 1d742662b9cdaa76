import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { BibleVerse, TranslationInfo } from "../../shared/bible/records";
import { isRecord } from "../../shared/settings";
import { appFolders } from "../frame/folders";
import { parseRegistryFile, resourcesRoot } from "../library/registry";

/** The translation that ships with the program, and answers for those that can't be loaded. */
export const BUNDLED_TRANSLATION_ID = "kjv";

const LONGEST_LABEL = 60;

/** A translation to look verses up in. Chapters and verses are tested when someone asks for them. */
interface Translation {
  /** What its verses name as their translation. */
  label: string;
  abbrev?: string;
  /** The chapters of the book with that canonical name, each a list of verses. */
  readBook(name: string): unknown;
  /** The same for whoever needs the words alone: its verses may have lost their marks. */
  readPlainBook(name: string): unknown;
}

/** A translation's file, or one that holds a single book of it. */
interface TranslationPayload {
  translation: string;
  abbrev?: string;
  /** By the book's canonical name a list of chapters, each a list of verses. */
  books: Record<string, unknown>;
}

/** A verse as such a file holds it, where its place says which one it is. */
export type VerseCell = Omit<BibleVerse, "book" | "chapter" | "verse" | "translation">;

/** By the id in lower case; `null` for one that could not be loaded. */
const loaded = new Map<string, Translation | null>();

/** Forgets what was read of every file, and which of them failed. */
export function invalidateTranslationCache(): void {
  loaded.clear();
}

/** `null` when there is no such translation, or its file is damaged. */
function loadTranslation(id: string): Translation | null {
  const key = id.toLowerCase();
  const known = loaded.get(key);
  if (known !== undefined) return known;

  let translation = readInstalledTranslation(key);
  if (key === BUNDLED_TRANSLATION_ID) translation ??= readBundledTranslation();
  loaded.set(key, translation);
  return translation;
}

/** The translation, or the built-in one in its place; `null` when not even that can be loaded. */
export function loadOrFallback(id?: string): Translation | null {
  const wanted = (id ?? "").toLowerCase() || BUNDLED_TRANSLATION_ID;
  return loadTranslation(wanted) ?? loadTranslation(BUNDLED_TRANSLATION_ID);
}

/** The label of the translation that really answers for this id. */
export function translationDisplayId(id?: string): string {
  return loadOrFallback(id)?.label ?? (id || BUNDLED_TRANSLATION_ID).toUpperCase();
}

/** The built-in translation, then the installed ones that have their file. */
export function listAvailableTranslations(): TranslationInfo[] {
  const translations: TranslationInfo[] = [];
  if (existsSync(bundledPath())) {
    const bundled = loadTranslation(BUNDLED_TRANSLATION_ID);
    translations.push({
      id: BUNDLED_TRANSLATION_ID,
      name: "King James Version",
      abbrev: bundled?.abbrev ?? bundled?.label ?? "KJV",
      source: "bundled",
      ready: bundled !== null,
    });
  }
  try {
    for (const pack of Object.values(parseRegistryFile().packs)) {
      if (pack.kind !== "bible") continue;
      const id = pack.id.toLowerCase().replace(/^bible\./, "");
      const isListed = translations.some((translation) => translation.id === id);
      if (isListed || !existsSync(pack.filePath)) continue;
      const abbrev = id.toUpperCase();
      translations.push({ id, name: pack.name, abbrev, source: "installed", ready: true });
    }
  } catch (error) {
    console.error("[bible] failed to enumerate installed translations", error);
  }
  return translations;
}

function bundledPath(): string {
  return join(appFolders().resources, "bible", `${BUNDLED_TRANSLATION_ID}.json`);
}

/**
 * Parsed whole, the built-in file takes 140 MB and stops the back end for a second or two. So the
 * build lays the words alone beside it, in text.json, and each book in a file of its own.
 */
function readBundledTranslation(): Translation | null {
  const folder = join(appFolders().resources, "bible", BUNDLED_TRANSLATION_ID);
  const text = readPayload(join(folder, "text.json"));
  if (!text) return readTranslation(bundledPath());

  let last: { name: string; chapters: unknown } | null = null;
  return {
    ...asTranslation(text),
    readBook(name) {
      // People stay in a book for a while, and another one takes some 10 ms.
      if (last?.name !== name) {
        last = { name, chapters: readPayload(join(folder, `${name}.json`))?.books[name] };
      }
      return last.chapters;
    },
  };
}

function readInstalledTranslation(id: string): Translation | null {
  if (/[/\\]/.test(id)) return null; // it would lead to another folder
  return readTranslation(join(resourcesRoot(), "bible", `bible.${id}.json`));
}

function readTranslation(path: string): Translation | null {
  const payload = readPayload(path);
  return payload && asTranslation(payload);
}

function asTranslation({ translation, abbrev, books }: TranslationPayload): Translation {
  const label = translation.replace(/\s+/g, " ").slice(0, LONGEST_LABEL); // it ends a line of each quote
  const readBook = (name: string) => books[name];
  return { label, abbrev, readBook, readPlainBook: readBook };
}

/** `null` when the file is missing or damaged, or something else. */
function readPayload(path: string): TranslationPayload | null {
  if (!existsSync(path)) return null;
  try {
    const payload: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isPayload(payload) ? payload : null;
  } catch (error) {
    console.error("[bible] failed to load translation data at", path, error);
    return null;
  }
}

function isPayload(payload: unknown): payload is TranslationPayload {
  return isRecord(payload) && typeof payload.translation === "string" && isRecord(payload.books);
}
