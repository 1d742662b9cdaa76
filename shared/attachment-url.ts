import { isWindowsPath, toSlashes } from "./paths";
import { withSecret } from "./wire";

/**
 * The addresses of a study's attachments. Everywhere in the program, and in what it hands around,
 * an attachment is "qmasset://local" and its absolute path. A browser loads nothing from there, so
 * the page asks its own origin for the same thing.
 */

const ATTACHMENT_SCHEME = "qmasset";
/** Where the page's own origin answers for attachments. */
export const ATTACHMENT_PAGE_PREFIX = `/${ATTACHMENT_SCHEME}/`;

const LOCAL_URL_RE = new RegExp(`^${ATTACHMENT_SCHEME}://local(/[^?#]*)`, "i");

/** The address of a file, given its absolute path on any system. */
export function attachmentUrl(absolutePath: string): string {
  const path = isWindowsPath(absolutePath) ? `/${toSlashes(absolutePath)}` : absolutePath;
  // Half a surrogate pair can't be encoded, and no file has one in its name.
  const encoded = encodeURI(path.replace(/\p{Surrogate}/gu, "\uFFFD"));
  return `${ATTACHMENT_SCHEME}://local${encoded.replace(/[?#]/g, encodeURIComponent)}`;
}

/** The file that an attachment's address names, `null` when it names none. */
export function absolutePathFromRequestUrl(
  requestUrl: string,
  { isWindows }: { isWindows: boolean },
): string | null {
  const encoded = LOCAL_URL_RE.exec(requestUrl)?.[1];
  if (encoded === undefined) return null;
  try {
    const path = decodeURIComponent(encoded);
    return (isWindows ? path.slice(1).replaceAll("/", "\\") : path) || null;
  } catch {
    return null; // a "%" that begins no escape
  }
}

/** Where the page loads what has this address, given the key of this start. Every other address comes back as it is. */
export function pageAddressOf(url: string, key: string): string {
  const path = url.replace(/^qmasset:\/\//i, ATTACHMENT_PAGE_PREFIX);
  return path === url ? url : withSecret(path, key);
}

/** The attachment's address that the page has asked its own origin for. */
export function attachmentUrlOfPageAddress(address: string): string {
  return address.replace(ATTACHMENT_PAGE_PREFIX, `${ATTACHMENT_SCHEME}://`);
}
