import { basename, noteName } from "../../../shared/paths";
import type { TabPath } from "../../../shared/workspace";
import {
  BIBLE_PROTOCOL,
  GRAPH_TAB_PATH,
  HEATMAP_TAB_PATH,
  isBiblePath,
  isBibleSearchGraphPath,
  isDeckPath,
  isFolderPath,
  isLibrarySearchGraphPath,
  isMapsPath,
  isPlanPath,
  isTopicPath,
  parseDeckPath,
  parseFolderPath,
  parseTopicPath,
} from "../tab-paths";

/** What a tab is called in its strip. */
export function tabLabel(path: TabPath): string {
  if (isBiblePath(path)) {
    const [book = "", chapter, verse, ...more] = path.slice(BIBLE_PROTOCOL.length).split("/");
    if (chapter !== undefined && more.length === 0) {
      return `${decodeOrKeep(book)} ${chapter}${verse === undefined ? "" : `:${verse}`}`;
    }
  }
  if (path === HEATMAP_TAB_PATH) return "Canon Heatmap";
  if (isBibleSearchGraphPath(path)) return "Search Graph";
  if (isLibrarySearchGraphPath(path)) return "Library Search Graph";
  if (path === GRAPH_TAB_PATH) return "Graph";
  if (isMapsPath(path)) return "Atlas";
  if (isPlanPath(path)) return "Reading Plan";
  if (isTopicPath(path)) return withMark("§", parseTopicPath(path)) ?? "Topic";
  if (isFolderPath(path)) {
    const folder = parseFolderPath(path);
    return withMark("▸", folder && basename(folder)) ?? "Folder";
  }
  if (isDeckPath(path)) return withMark("◪", parseDeckPath(path)?.title) ?? "◪ Deck";
  return noteName(path);
}

function withMark(mark: string, name: string | null | undefined): string | null {
  return name ? `${mark} ${name}` : null;
}

function decodeOrKeep(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
