/** What a pack can hold. Its content lies in a folder of the same name. */
export const PACK_KINDS = [
  "bible",
  "kuv",
  "commentary",
  "lexicon",
  "dictionary",
  "reading-plan",
  "notes",
  "other",
] as const;
export type PackKind = (typeof PACK_KINDS)[number];

/** Of the catalog and the registry. */
export const LIBRARY_FORMAT_VERSION = 1;

/** The schema of packs that bring notes into a study. */
export const NOTES_SCHEMA = "notes-v1";

/** What can be installed. */
export interface PackCatalog {
  version: 1;
  /** When it was made, in the server's words. */
  generated: string;
  packs: PackManifest[];
}

/** A pack as the catalog offers it. To install it, send it back exactly as received. */
export interface PackManifest {
  id: string;
  /** The catalog may hold a kind that we don't know; only installing such a pack fails. */
  kind: PackKind;
  name: string;
  version: string;
  /** An address that ends in ".gz" delivers the pack compressed. */
  url: string;
  /** Of the bytes as downloaded, in hexadecimal digits of either case. */
  sha256: string;
  /** Format of the content; "notes-v1" marks notes that are written into a study. */
  schema?: string;
  sizeBytes?: number;
  /** For notes: the folder they go to, relative to the study. */
  targetFolder?: string | null;
  description?: string;
  author?: string;
  abbrev?: string;
  series?: string;
  license?: string;
}

/** What a notes pack holds. */
export interface NotesPackPayload {
  schema: typeof NOTES_SCHEMA;
  version: string;
  /** The text of each file by its path in the pack's folder, in the order in which they are written. */
  files: Record<string, string>;
}

export interface InstalledPack {
  id: string;
  kind: PackKind;
  name: string;
  version: string;
  schema?: string;
  /** Absolute path of the stored content. */
  filePath: string;
  /** Of the stored file, after decompression. */
  sizeBytes: number;
  /** UTC, such as "2026-05-01T09:30:00.000Z". */
  installedAt: string;
  /** For notes: the study they were written into. */
  studyRoot?: string;
  /** For notes: the files that the install created, relative to the study. */
  extractedFiles?: string[];
  /** For notes: the folder they went to, relative to the study. */
  targetFolder?: string;
}

export type PackProgressEvent = {
  packId: string;
  /** 0 to 1. */
  progress: number;
} & ({ phase: "download" | "verify" | "install" | "done" } | { phase: "error"; message: string });

/** The folders of notes packs that moved, because the catalog now names another place for them. */
export interface MigrationResult {
  renamed: RenamedPackFolder[];
}

export interface RenamedPackFolder {
  packId: string;
  /** Relative to the study, as is `to`. */
  from: string;
  to: string;
}
