/** As systems say it, with what was being done and to which file. */
const DISK_FULL_RE = /ENOSPC: no space left on device(, \w+( '.*')?)?/;
const WRITE_PROTECTED_RE = /EROFS: read-only file system.*/;
/** A stick that was pulled out, or a network drive that has dropped. */
const DISK_AWAY_RE = /(EIO|ENOTCONN|EHOSTDOWN): [^,]+, \w+( '.*')?/;

/** What a failure says to the person: its message, or what else names it. */
export function errorText(error: unknown): string {
  const text = error instanceof Error ? error.message || error.name : String(error);
  return text
    .replace(DISK_FULL_RE, "The disk is full")
    .replace(WRITE_PROTECTED_RE, "This disk is write-protected")
    .replace(DISK_AWAY_RE, "The disk can’t be reached");
}
