import { basename, relative, sep } from "node:path";
import { parseCanvasNoteCards } from "../../shared/links/canvas-cards";
import { LastingMap } from "../../shared/links/lasting-map";
import {
  EMPTY_LINK_INDEX,
  keepSame,
  keepSameParts,
  updateLinkIndex,
} from "../../shared/links/link-index";
import { buildIndex, type NoteIndex, resolveLink } from "../../shared/links/note-index";
import { parseHeadings, parseTags, parseWikilinks } from "../../shared/links/note-text";
import type { FileMeta, LastingLinkIndex, LinkRef } from "../../shared/links/records";
import { isCanvasName } from "../../shared/paths";
import { compareEntries } from "../notes/walk";

/** What is known of a study. Each change makes a new record, which shares all that is unchanged. */
export interface StudyLinks {
  /** Every note and canvas, those included that can't be read: links may lead to them. */
  notes: NoteIndex;
  /** By path the numbers of these files, in the order of the study's tree. */
  places: Map<string, number>;
  index: LastingLinkIndex;
}

/** What a look at one path has found. */
export interface FoundFile {
  path: string;
  exists: boolean;
  /** As `readMeta` gives it; `null` when the file can't be read. */
  meta: FileMeta | null;
}

export function emptyStudy(rootPath: string): StudyLinks {
  return { notes: buildIndex(rootPath, []), places: new Map(), index: EMPTY_LINK_INDEX };
}

/** What a file says by itself: where the links of a note lead is not known yet. */
export function readMeta(path: string, text: string): FileMeta {
  if (isCanvasName(path)) {
    return { links: parseCanvasNoteCards(path, text), tags: [], headings: [] };
  }
  // A piece cut from a text keeps all of that text in memory, a copy doesn't.
  const said = {
    links: parseWikilinks(text),
    tags: parseTags(text),
    headings: parseHeadings(text),
  };
  const { links, tags, headings } = JSON.parse(JSON.stringify(said)) as typeof said;
  return {
    links: links.map(({ target, alias }) => ({
      sourcePath: path,
      target,
      alias,
      resolvedPath: null,
    })),
    tags,
    headings,
  };
}

/** The study after a look at some of its files. It equals one that is read from nothing. */
export function takeIn(study: StudyLinks, found: FoundFile[]): StudyLinks {
  const { notes, places, index } = study;
  const isSameTree = found.every(
    ({ path, exists, meta }) =>
      exists === places.has(path) && (meta !== null) === index.fileMeta.has(path),
  );
  if (!isSameTree) return takeInNewTree(study, found);

  const fileMeta = index.fileMeta.with(
    found.flatMap(({ path, meta }) =>
      meta ? [[path, resolveLinks(path, meta, notes, index.fileMeta.get(path))]] : [],
    ),
  );
  const changedPaths = found.map(({ path }) => path);
  return { notes, places, index: updateLinkIndex(index, fileMeta, changedPaths, places) };
}

/** Files have come or gone, so any link may lead elsewhere now. */
function takeInNewTree(study: StudyLinks, found: FoundFile[]): StudyLinks {
  const { index } = study;
  const paths = new Set(study.places.keys());
  const said = new Map(index.fileMeta);
  for (const { path, exists, meta } of found) {
    if (exists) paths.add(path);
    else paths.delete(path);
    if (meta) said.set(path, meta);
    else said.delete(path);
  }

  const notes = indexFiles(study.notes.rootPath, Array.from(paths));
  const places = new Map(notes.files.map(({ path }, place) => [path, place]));
  const fileMeta = new LastingMap(
    notes.files.flatMap(({ path }): [string, FileMeta][] => {
      const meta = said.get(path);
      return meta ? [[path, resolveLinks(path, meta, notes, index.fileMeta.get(path))]] : [];
    }),
  );
  const changedPaths = fileMeta.keysUnlike(index.fileMeta);
  return { notes, places, index: updateLinkIndex(index, fileMeta, changedPaths, places) };
}

/** The files stand as in the study's tree, so that the window finds the same note for a link. */
export function indexFiles(rootPath: string, paths: string[]): NoteIndex {
  const files = paths
    .map((path) => ({ path, way: relative(rootPath, path).split(sep) }))
    .sort((a, b) => compareWays(a.way, b.way))
    .map(({ path }) => ({ kind: "file" as const, name: basename(path), path, createdAt: 0 }));
  return buildIndex(rootPath, files);
}

/** Compares the folders or files at which two ways from the root part. */
function compareWays(a: string[], b: string[]): number {
  const fork = a.findIndex((name, i) => name !== b[i]);
  const entryOf = (way: string[]) => ({
    kind: fork < way.length - 1 ? ("dir" as const) : ("file" as const),
    name: way[fork] ?? "",
  });
  return compareEntries(entryOf(a), entryOf(b));
}

/** What a file says, with its links resolved. Parts that are as in `before` are taken from there. */
function resolveLinks(
  path: string,
  { links, tags, headings }: FileMeta,
  notes: NoteIndex,
  before: FileMeta | undefined,
): FileMeta {
  function resolve(link: LinkRef): LinkRef {
    const resolvedPath = resolveLink(link.target, path, notes)?.path ?? null;
    return resolvedPath === link.resolvedPath ? link : { ...link, resolvedPath };
  }
  // The cards of a canvas keep the paths that they were made with.
  const resolved = isCanvasName(path) ? links : keepSame(links, links.map(resolve));
  return keepSameParts(before, { links: resolved, tags, headings });
}
