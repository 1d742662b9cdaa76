import type { VerseRef } from "../../shared/bible/records";
import { basename, isCanvasName, noteName } from "../../shared/paths";
import type { TabPath } from "../../shared/workspace";

/**
 * What a tab shows is named by one text: a file's absolute path, or one of these schemes for a view
 * that is no file. Saved layouts hold these texts, so they must stay readable.
 */
const BIBLE_PROTOCOL = "bible://";
const GRAPH_PROTOCOL = "graph://";
const BIBLE_SEARCH_GRAPH_PROTOCOL = "bible-search-graph://";
const LIBRARY_SEARCH_GRAPH_PROTOCOL = "library-search-graph://";
const HEATMAP_PROTOCOL = "heatmap://";
const MAPS_PROTOCOL = "maps://";
export const PLAN_PROTOCOL = "plan://";
const DECK_PROTOCOL = "deck://";
const TOPIC_PROTOCOL = "topic://";
const FOLDER_PROTOCOL = "folder://";

export const GRAPH_TAB_PATH = `${GRAPH_PROTOCOL}all`;
export const BIBLE_SEARCH_GRAPH_TAB_PATH = `${BIBLE_SEARCH_GRAPH_PROTOCOL}live`;
export const LIBRARY_SEARCH_GRAPH_TAB_PATH = `${LIBRARY_SEARCH_GRAPH_PROTOCOL}live`;
export const HEATMAP_TAB_PATH = `${HEATMAP_PROTOCOL}canon`;
export const MAPS_TAB_PATH = `${MAPS_PROTOCOL}world`;

type Scheme = keyof typeof SCHEMES;

/** What the tabs of each scheme are called. With `null` a path is called like a file. */
const SCHEMES = {
  [BIBLE_PROTOCOL]: nameBibleTab,
  [GRAPH_PROTOCOL]: (path) => (path === GRAPH_TAB_PATH ? "Graph" : null),
  [BIBLE_SEARCH_GRAPH_PROTOCOL]: () => "Search Graph",
  [LIBRARY_SEARCH_GRAPH_PROTOCOL]: () => "Library Search Graph",
  [HEATMAP_PROTOCOL]: (path) => (path === HEATMAP_TAB_PATH ? "Canon Heatmap" : null),
  [MAPS_PROTOCOL]: () => "Atlas",
  [PLAN_PROTOCOL]: () => "Reading Plan",
  [DECK_PROTOCOL]: (path) => withMark("◪", parseDeckPath(path)?.title) ?? "◪ Deck",
  [TOPIC_PROTOCOL]: (path) => withMark("§", parseTopicPath(path)) ?? "Topic",
  [FOLDER_PROTOCOL](path) {
    const folder = parseFolderPath(path);
    return withMark("▸", folder && basename(folder)) ?? "Folder";
  },
} satisfies Record<string, (path: TabPath) => string | null>;

export const isBiblePath = hasScheme(BIBLE_PROTOCOL);
export const isGraphPath = hasScheme(GRAPH_PROTOCOL);
export const isBibleSearchGraphPath = hasScheme(BIBLE_SEARCH_GRAPH_PROTOCOL);
export const isLibrarySearchGraphPath = hasScheme(LIBRARY_SEARCH_GRAPH_PROTOCOL);
export const isHeatmapPath = hasScheme(HEATMAP_PROTOCOL);
export const isMapsPath = hasScheme(MAPS_PROTOCOL);
export const isPlanPath = hasScheme(PLAN_PROTOCOL);
export const isDeckPath = hasScheme(DECK_PROTOCOL);
const isTopicPath = hasScheme(TOPIC_PROTOCOL);
export const isFolderPath = hasScheme(FOLDER_PROTOCOL);

export function isCanvasPath(path: unknown): boolean {
  return typeof path === "string" && isCanvasName(path);
}

/** Whether the path is anything but a note. */
export function isSpecialPath(path: unknown): boolean {
  return typeof path === "string" && (findScheme(path) !== undefined || isCanvasPath(path));
}

/** What a tab is called in its strip. */
export function tabLabel(path: TabPath): string {
  const scheme = findScheme(path);
  return (scheme && SCHEMES[scheme](path)) ?? noteName(path);
}

export function bibleChapterToPath(book: string, chapter: number): TabPath {
  return `${BIBLE_PROTOCOL}${encodeURIComponent(book)}/${chapter}`;
}

/** A verse or a range within one chapter; a range that runs on shows its first chapter's part. */
export function bibleRefToPath({ book, chapter, verse, endVerse }: VerseRef): TabPath {
  const range = endVerse && endVerse !== verse ? `-${endVerse}` : "";
  return `${bibleChapterToPath(book, chapter)}/${verse}${range}`;
}

/** The tab of a reference. Of a range that runs on into another chapter it shows the first verse. */
export function referenceToPath(ref: VerseRef): TabPath {
  const { book, chapter, verse, endChapter = chapter, endVerse } = ref;
  if (verse === undefined) return bibleChapterToPath(book, chapter);
  return bibleRefToPath({ book, chapter, verse, ...(endChapter === chapter && { endVerse }) });
}

export function makeDeckPath(id: string, title: string): TabPath {
  return `${DECK_PROTOCOL}${id}/${encodeURIComponent(title)}`;
}

export function planIdToPath(planId: string): TabPath {
  return PLAN_PROTOCOL + planId;
}

export function topicNameToPath(name: string): TabPath {
  return TOPIC_PROTOCOL + encodeURIComponent(name);
}

export function folderPathToUri(folderPath: string): TabPath {
  return FOLDER_PROTOCOL + encodeURIComponent(folderPath);
}

export type BibleTarget =
  | { kind: "chapter"; book: string; chapter: number }
  | { kind: "verse"; ref: VerseRef & { verse: number } };

export function parseBiblePath(path: unknown): BibleTarget | null {
  const place = parseBibleChapterPath(path);
  const [, , verseText, ...more] = segmentsOf(path);
  if (!place || more.length > 0) return null;
  if (verseText === undefined) return { kind: "chapter", ...place };

  const [start = "", ...end] = verseText.split("-");
  const verse = Number(start);
  if (!(verse > 0)) return null;
  const endVerse = Number(end.join("-"));
  return { kind: "verse", ref: { ...place, verse, ...(endVerse > 0 && { endVerse }) } };
}

/** Book and chapter of any Bible path, that of a verse included. */
export function parseBibleChapterPath(path: unknown): { book: string; chapter: number } | null {
  const [bookText, chapterText] = segmentsOf(path);
  const book = decode(bookText);
  const chapter = Number(chapterText);
  return book !== null && chapter > 0 ? { book, chapter } : null;
}

export function parseDeckPath(path: unknown): { id: string; title: string } | null {
  if (!isDeckPath(path)) return null;
  const rest = path.slice(DECK_PROTOCOL.length);
  const slash = rest.indexOf("/");
  if (slash < 1) return null;
  const title = rest.slice(slash + 1);
  return { id: rest.slice(0, slash), title: decode(title) ?? title };
}

export function parseTopicPath(path: unknown): string | null {
  return isTopicPath(path) ? decode(path.slice(TOPIC_PROTOCOL.length)) || null : null;
}

export function parseFolderPath(path: unknown): string | null {
  return isFolderPath(path) ? decode(path.slice(FOLDER_PROTOCOL.length)) || null : null;
}

function hasScheme(scheme: Scheme) {
  return (path: unknown): path is string => typeof path === "string" && path.startsWith(scheme);
}

function findScheme(path: string): Scheme | undefined {
  return (Object.keys(SCHEMES) as Scheme[]).find((scheme) => path.startsWith(scheme));
}

function nameBibleTab(path: TabPath): string | null {
  const [book = "", chapter, verse, ...more] = segmentsOf(path);
  if (chapter === undefined || more.length > 0) return null;
  return `${decode(book) ?? book} ${chapter}${verse === undefined ? "" : `:${verse}`}`;
}

function withMark(mark: string, name: string | null | undefined): string | null {
  return name ? `${mark} ${name}` : null;
}

function segmentsOf(path: unknown): string[] {
  return isBiblePath(path) ? path.slice(BIBLE_PROTOCOL.length).split("/") : [];
}

/** `null` for broken percent escapes. */
function decode(text: string | undefined): string | null {
  if (text === undefined) return null;
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
