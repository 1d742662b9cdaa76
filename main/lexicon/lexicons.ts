import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { type LexiconEntry, type LexiconInfo, padStrongId } from "../../shared/lexicon";
import { isRecord } from "../../shared/settings";
import { parseRegistryFile, resourcesRoot } from "../library/registry";

/** A lexicon's file. */
interface LexiconPayload {
  schema: "lexicon-v1";
  name?: string;
  /** By Strong's number, such as "H0430". */
  entries: Record<string, LexiconEntry>;
}

/** A word without an end takes the window minutes to lay out. */
const LONGEST_TEXT = 5000;

/** By the id in lower case; `null` for one that could not be loaded. */
const loaded = new Map<string, LexiconPayload | null>();

/** Forgets what was read of every file, and which of them failed. */
export function invalidateLexiconCache(): void {
  loaded.clear();
}

/** The installed lexicons that can be read, in the order of their installation. */
export function listAvailableLexicons(): LexiconInfo[] {
  return installedLexiconIds().flatMap((id) => {
    const payload = loadLexicon(id);
    if (!payload) return [];
    const entryCount = Object.keys(payload.entries).length;
    return [{ id, name: payload.name, source: "installed", ready: true, entryCount }];
  });
}

/** What the first lexicon says that has the number, in its usual form or else as it is given. */
export function lookupStrong(id: unknown): LexiconEntry | null {
  return isStrongNumber(id) ? findEntry(loadInstalledLexicons(), [padStrongId(id), id]) : null;
}

/** The same for many numbers, by their usual form alone. Those that no lexicon has are left out. */
export function lookupStrongMany(ids: unknown): Record<string, LexiconEntry> {
  const numbers = Array.isArray(ids) ? ids.filter(isStrongNumber).map(padStrongId) : [];
  if (numbers.length === 0) return {};
  const lexicons = loadInstalledLexicons();
  return Object.fromEntries(
    numbers.flatMap((number) => {
      const entry = findEntry(lexicons, [number]);
      return entry ? [[number, entry]] : [];
    }),
  );
}

/** `null` when there is no such lexicon, or its file is damaged. */
function loadLexicon(id: string): LexiconPayload | null {
  const key = id.toLowerCase();
  const known = loaded.get(key);
  if (known !== undefined) return known;

  const path = installedLexiconPath(key);
  const payload = existsSync(path) ? readPayload(path) : null;
  loaded.set(key, payload);
  return payload;
}

function loadInstalledLexicons(): LexiconPayload[] {
  return installedLexiconIds().flatMap((id) => loadLexicon(id) ?? []);
}

function installedLexiconIds(): string[] {
  try {
    return Object.values(parseRegistryFile().packs)
      .filter(({ kind }) => kind === "lexicon")
      .map(({ id }) => id.toLowerCase().replace(/^lexicon\./, ""));
  } catch (error) {
    console.error("[lexicon] failed to read registry", error);
    return [];
  }
}

function installedLexiconPath(id: string): string {
  return join(resourcesRoot(), "lexicon", `lexicon.${id}.json`);
}

function readPayload(path: string): LexiconPayload | null {
  try {
    const payload: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isLexicon(payload) ? payload : null;
  } catch (error) {
    console.error("[lexicon] failed to load lexicon at", path, error);
    return null;
  }
}

function isLexicon(payload: unknown): payload is LexiconPayload {
  return isRecord(payload) && payload.schema === "lexicon-v1" && isRecord(payload.entries);
}

function isStrongNumber(id: unknown): id is string {
  return typeof id === "string" && id !== "";
}

/** What the first lexicon says that has one of the numbers. */
function findEntry(lexicons: LexiconPayload[], numbers: string[]): LexiconEntry | null {
  for (const { entries } of lexicons) {
    for (const number of numbers) {
      // Every object has "toString", but only a number of the file is its own.
      const entry = Object.hasOwn(entries, number) ? entries[number] : undefined;
      if (isRecord(entry) && typeof entry.word === "string") return onlyTexts(entry);
    }
  }
  return null;
}

/** A pack may say anything, and the window draws what it gets. */
function onlyTexts(entry: LexiconEntry): LexiconEntry {
  const texts = Object.entries(entry).flatMap(([name, value]: [string, unknown]) =>
    typeof value === "string" ? [[name, value.slice(0, LONGEST_TEXT)]] : [],
  );
  return Object.fromEntries(texts) as unknown as LexiconEntry;
}
