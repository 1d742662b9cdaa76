import {
  LIBRARY_FORMAT_VERSION,
  NOTES_SCHEMA,
  type NotesPackPayload,
  PACK_KINDS,
  type PackCatalog,
  type PackKind,
  type PackManifest,
} from "./library";
import { isRecord } from "./settings";

/*
 * What a catalog and its packs may say. Both come from elsewhere, so nothing of them is used before it
 * has passed its rule here.
 */

export function isPackKind(value: unknown): value is PackKind {
  return PACK_KINDS.some((kind) => kind === value);
}

/** Whether a pack may be called so: the id becomes the name of a file. */
export function isSafePackId(value: unknown): value is string {
  return typeof value === "string" && /^[\w-][\w.-]{0,127}$/.test(value);
}

/** For messages about a pack whose id may be anything. */
export function safePackIdForMessages(id: unknown): string {
  return isSafePackId(id) ? id : "pack";
}

export function isSha256(value: unknown): value is string {
  return typeof value === "string" && /^[\da-f]{64}$/i.test(value);
}

const NOTES_PACK_ALLOWED_EXTS: ReadonlySet<string> = new Set([
  ".md",
  ".markdown",
  ".canvas",
  ".json",
  ".base",
]);

/** Counts from the last dot of the whole path on, even if that stands in a folder's name. */
export function hasAllowedNotesExt(path: string): boolean {
  const dot = path.lastIndexOf(".");
  return dot >= 0 && NOTES_PACK_ALLOWED_EXTS.has(path.slice(dot).toLowerCase());
}

const MATCHING_FIELDS = ["id", "kind", "schema", "version", "url", "sha256", "sizeBytes"] as const;

/** Whether two manifests lead to the same install. What is only shown may differ. */
export function manifestsMatch(a: PackManifest, b: PackManifest): boolean {
  return (
    MATCHING_FIELDS.every((field) => a[field] === b[field]) &&
    (a.targetFolder ?? null) === (b.targetFolder ?? null)
  );
}

const REQUIRED_TEXTS = ["id", "name", "url", "sha256", "version"] as const;

/** What it says beyond this is untested: a pack's other fields may hold anything. */
export function isCatalog(value: unknown): value is PackCatalog {
  return (
    isRecord(value) &&
    value.version === LIBRARY_FORMAT_VERSION &&
    typeof value.generated === "string" &&
    Array.isArray(value.packs) &&
    value.packs.every(
      (pack) => isRecord(pack) && REQUIRED_TEXTS.every((field) => typeof pack[field] === "string"),
    )
  );
}

export function isNotesPayload(value: unknown): value is NotesPackPayload {
  return (
    isRecord(value) &&
    value.schema === NOTES_SCHEMA &&
    typeof value.version === "string" &&
    isRecord(value.files) &&
    Object.values(value.files).every((text) => typeof text === "string")
  );
}
