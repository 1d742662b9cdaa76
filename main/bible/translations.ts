import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { BibleVerse, TranslationInfo } from "../../shared/bible/records";
import { isRecord } from "../../shared/settings";
import { appFolders } from "../frame/folders";
import { parseRegistryFile, resourcesRoot } from "../library/registry";

/** The translation that ships with the program, and answers for those that can't be loaded. */
export const BUNDLED_TRANSLATION_ID = "kjv";

/** A translation's file. Its chapters and verses are tested when someone asks for them. */
export interface TranslationPayload {
  /** What its verses name as their translation. */
  translation: string;
  abbrev?: string;
  /** By the book's canonical name a list of chapters, each a list of verses. */
  books: Record<string, unknown>;
}

/** A verse as such a file holds it, where its place says which one it is. */
export type VerseCell = Omit<BibleVerse, "book" | "chapter" | "verse" | "translation">;

/** By the id in lower case; `null` for one that could not be loaded. */
const loaded = new Map<string, TranslationPayload | null>();

/** Has every file read anew, those that failed too. */
export function invalidateTranslationCache(): void {
  loaded.clear();
}

/** `null` when there is no such translation, or its file is damaged. */
function loadTranslation(id: string): TranslationPayload | null {
  const key = id.toLowerCase();
  const known = loaded.get(key);
  if (known !== undefined) return known;

  let payload = readInstalledTranslation(key);
  if (key === BUNDLED_TRANSLATION_ID) payload ??= readTranslation(bundledPath());
  loaded.set(key, payload);
  return payload;
}

/** The translation, or the built-in one in its place; `null` when not even that can be loaded. */
export function loadOrFallback(id?: string): TranslationPayload | null {
  const wanted = (id ?? "").toLowerCase() || BUNDLED_TRANSLATION_ID;
  return loadTranslation(wanted) ?? loadTranslation(BUNDLED_TRANSLATION_ID);
}

/** The label of the translation that really answers for this id. */
export function translationDisplayId(id?: string): string {
  return loadOrFallback(id)?.translation ?? (id || BUNDLED_TRANSLATION_ID).toUpperCase();
}

/** The built-in translation, then the installed ones that have their file. */
export function listAvailableTranslations(): TranslationInfo[] {
  const translations: TranslationInfo[] = [];
  if (existsSync(bundledPath())) {
    const payload = loadTranslation(BUNDLED_TRANSLATION_ID);
    translations.push({
      id: BUNDLED_TRANSLATION_ID,
      name: "King James Version",
      abbrev: payload?.abbrev ?? payload?.translation ?? "KJV",
      source: "bundled",
      ready: payload !== null,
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

function readInstalledTranslation(id: string): TranslationPayload | null {
  if (/[/\\]/.test(id)) return null; // it would lead to another folder
  const path = join(resourcesRoot(), "bible", `bible.${id}.json`);
  return existsSync(path) ? readTranslation(path) : null;
}

function readTranslation(path: string): TranslationPayload | null {
  try {
    const payload: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isTranslation(payload) ? payload : null;
  } catch (error) {
    console.error("[bible] failed to load translation data at", path, error);
    return null;
  }
}

function isTranslation(payload: unknown): payload is TranslationPayload {
  return isRecord(payload) && typeof payload.translation === "string" && isRecord(payload.books);
}
