import {
  NOTES_SCHEMA,
  type PackCatalog,
  type PackKind,
  type PackManifest,
} from "../../shared/library";

/** By the kinds, in the order in which one can choose them. */
export const KIND_LABEL: ReadonlyMap<unknown, string> = new Map<PackKind, string>([
  ["bible", "Bible"],
  ["kuv", "Writings"],
  ["commentary", "Commentary"],
  ["lexicon", "Lexicon"],
  ["dictionary", "Dictionary"],
  ["reading-plan", "Reading Plan"],
  ["notes", "Starter Notes"],
  ["other", "Other"],
]);

/** More of a text than any row shows. */
const LONGEST_TEXT = 600;

/** A pack of the catalog as a row shows it. What the catalog leaves out is "". */
export interface ShownPack {
  /** Tells it from all others, as a catalog may name one id twice. */
  key: string;
  /** In the catalog. */
  position: number;
  /** To be sent back as it came. */
  manifest: PackManifest;
  name: string;
  author: string;
  abbrev: string;
  series: string;
  description: string;
  license: string;
  version: string;
  size: string;
  /** Where its notes go in the study. */
  targetFolder: string;
  /** What the search looks through, in lower case. */
  searchText: string;
}

/** Nearly all that a catalog says is untested: whatever is no text there is left out. */
export function listShownPacks({ packs }: PackCatalog): ShownPack[] {
  return packs.map((manifest, position) => {
    const { name, author, abbrev, series, sizeBytes, schema } = manifest;
    const texts = [name, author, abbrev, series].map(readText);
    return {
      key: `${position} ${manifest.id}`,
      position,
      manifest,
      name: readText(name),
      author: readText(author),
      abbrev: readText(abbrev),
      series: readText(series),
      description: readText(manifest.description),
      license: readText(manifest.license),
      version: readText(manifest.version),
      size: typeof sizeBytes === "number" ? formatSize(sizeBytes) : "",
      targetFolder: schema === NOTES_SCHEMA ? readText(manifest.targetFolder) : "",
      searchText: texts.join("\n").toLowerCase(),
    };
  });
}

function readText(value: unknown): string {
  return typeof value === "string" ? value.slice(0, LONGEST_TEXT) : "";
}

/** Those of a kind, or of "all", that hold the words in what names them. */
export function filterPacks(
  packs: readonly ShownPack[],
  query: string,
  kind: PackKind | "all",
): readonly ShownPack[] {
  const words = query.trim().toLowerCase();
  const found = packs.filter(
    ({ manifest, searchText }) =>
      (kind === "all" || manifest.kind === kind) && searchText.includes(words),
  );
  return found.length === packs.length ? packs : found; // the very same list isn't drawn again
}

/** How many packs each kind has that has any. */
export function countKinds(packs: readonly ShownPack[]): [kind: PackKind, count: number][] {
  return Array.from(KIND_LABEL.keys() as Iterable<PackKind>, (kind): [PackKind, number] => [
    kind,
    packs.filter(({ manifest }) => manifest.kind === kind).length,
  ]).filter(([, count]) => count > 0);
}

export function formatSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}
