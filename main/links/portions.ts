import { EMPTY_LINK_INDEX } from "../../shared/links/link-index";
import type { FileMeta, LinkIndexPortion, SentFile, SentLink } from "../../shared/links/records";
import type { StudyLinks } from "./study-links";

/** What a page has been sent of the link index. */
export interface KnownLinks {
  places: StudyLinks["places"] | null;
  /** What the files said when this was last looked at. */
  fileMeta: StudyLinks["index"]["fileMeta"];
  /** The files of which the page has yet to be told. */
  missing: Set<string>;
}

/** Links, headings and paths in a portion: some 250 KB, which a page reads in a few milliseconds. */
const PORTION_SIZE = 5000;

export function nothingKnown(): KnownLinks {
  return { places: null, fileMeta: EMPTY_LINK_INDEX.fileMeta, missing: new Set() };
}

/** The next portion that a page lacks, which then counts as known; `null` when it has everything. */
export function cutPortion(known: KnownLinks, study: StudyLinks): LinkIndexPortion | null {
  const { places } = study;
  const { fileMeta } = study.index;
  const paths = known.places === places ? null : Array.from(places.keys());
  for (const path of fileMeta.keysUnlike(known.fileMeta)) known.missing.add(path);
  known.places = places;
  known.fileMeta = fileMeta;
  if (!paths && known.missing.size === 0) return null;

  const files: SentFile[] = [];
  let size = paths?.length ?? 0;
  for (const path of known.missing) {
    if (size >= PORTION_SIZE && files.length > 0) break;
    known.missing.delete(path);
    const place = places.get(path);
    if (place === undefined) continue; // the file has gone, as the new paths tell
    const meta = fileMeta.get(path);
    files.push({ place, meta: meta ? shorten(meta, places) : null });
    size += 1 + (meta ? meta.links.length + meta.headings.length : 0);
  }
  return { paths, files };
}

function shorten({ links, tags, headings }: FileMeta, places: StudyLinks["places"]) {
  const sentLinks = links.map(
    ({ target, alias, resolvedPath }): SentLink => [
      target,
      alias,
      resolvedPath === null ? null : (places.get(resolvedPath) ?? resolvedPath),
    ],
  );
  return { links: sentLinks, tags, headings };
}
