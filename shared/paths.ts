/**
 * Paths as texts. They may come from any system, so "/" and "\" both part the segments everywhere
 * here. Nothing in this file asks the disk.
 */

const SEPARATORS_RE = /[\\/]/;
const MARKDOWN_EXT_RE = /\.(md|markdown)$/i;
const DISPLAY_EXT_RE = /\.(md|markdown|excalidraw)$/i;
const WINDOWS_PATH_RE = /^([A-Za-z]:|\\\\)/;

/** The last segment; a path of separators alone, or an empty one, comes back whole. */
export function basename(path: string): string {
  return path.split(SEPARATORS_RE).findLast((segment) => segment !== "") ?? path;
}

/** The folder that holds the path's last segment, without a separator at its end unless a root. */
export function dirname(path: string): string {
  const [folder = ""] = /^.*[\\/]/s.exec(trimEnd(path)) ?? [];
  return trimEnd(folder);
}

/** Puts a relative path behind a folder, with the separators of the folder's system. */
export function joinPath(root: string, relative: string): string {
  if (!isWindowsPath(root)) return root.endsWith("/") ? root + relative : `${root}/${relative}`;
  const way = relative.replaceAll("/", "\\");
  return /[\\/]$/.test(root) ? root + way : `${root}\\${way}`;
}

/** Whether an absolute path begins with a drive or a server, as they do on Windows alone. */
export function isWindowsPath(path: string): boolean {
  return WINDOWS_PATH_RE.test(path);
}

/**
 * The text from a name's last dot on, such as ".md"; empty when there is no dot or only one at the
 * beginning. A folder "Acts 2.1" has the extension ".1".
 */
export function extensionOf(name: string): string {
  const dot = name.lastIndexOf(".");
  return dot > 0 ? name.slice(dot) : "";
}

/** The way from a folder to something in it, with "/" between; "" for itself, `null` outside it. */
export function relativePath(folder: string, path: string): string | null {
  const root = toSlashes(trimEnd(folder));
  const target = toSlashes(trimEnd(path));
  if (target === root) return "";
  const prefix = root.endsWith("/") ? root : `${root}/`;
  return target.startsWith(prefix) ? target.slice(prefix.length) : null;
}

/** Whether the path is the folder itself or lies below it. */
export function isWithin(folder: string, path: string): boolean {
  return relativePath(folder, path) !== null;
}

/** Two spellings of one place, such as "C:\Study" and "C:/Study/". */
export function isSamePath(a: string, b: string): boolean {
  return relativePath(a, b) === "";
}

export function toSlashes(path: string): string {
  return path.replaceAll("\\", "/");
}

export function isMarkdownName(name: string): boolean {
  return MARKDOWN_EXT_RE.test(name);
}

export function isCanvasName(name: string): boolean {
  return name.toLowerCase().endsWith(".excalidraw");
}

export function stripMarkdownExt(name: string): string {
  return name.replace(MARKDOWN_EXT_RE, "");
}

/** What a note at this path is called. */
export function noteName(path: string): string {
  return stripMarkdownExt(basename(path));
}

/** For lists that name notes and canvases. */
export function stripDisplayExt(name: string): string {
  return name.replace(DISPLAY_EXT_RE, "");
}

/** What is left of a proposed name without the characters that file names can't hold. */
export function sanitizeFilename(name: string): string {
  return name.replace(/[\\/:*?"<>|]/g, "").trim();
}

/**
 * A typed name as a file can have it: "Romans 8:28" is called "Romans 8.28" there, as are the notes that are
 * made of a verse.
 */
export function withVerseDots(name: string): string {
  return name.replace(/(?<=\d):(?=\d)/g, ".");
}

/**
 * A typed title as a file can have it, without the signs that no name holds: "Law / Grace?" is called "Law Grace"
 * there, and "12/24" "12-24".
 */
export function toFileName(title: string): string {
  const name = withVerseDots(title).replace(/(?<=\d)\/(?=\d)/g, "-");
  return sanitizeFilename(name).replace(/\s+/g, " ");
}

/** Without separators at the end, but for those of a root: "/" and "C:\". */
function trimEnd(path: string): string {
  const trimmed = path.replace(/[\\/]+$/, "");
  return trimmed === "" || /^[A-Za-z]:$/.test(trimmed)
    ? path.slice(0, trimmed.length + 1)
    : trimmed;
}
