const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** How long ago a study was opened: "5m ago", "3h ago", "12d ago"; from 30 days on the date. */
export function formatLastOpened(time: number): string {
  const elapsed = Math.max(0, Date.now() - time);
  if (elapsed < HOUR_MS) return `${Math.max(1, Math.floor(elapsed / MINUTE_MS))}m ago`;
  if (elapsed < DAY_MS) return `${Math.floor(elapsed / HOUR_MS)}h ago`;
  if (elapsed < 30 * DAY_MS) return `${Math.floor(elapsed / DAY_MS)}d ago`;
  return new Date(time).toLocaleDateString(undefined, { month: "short", day: "numeric" });
}

/** A path with "~" in place of a macOS home folder. */
export function tildefy(path: string): string {
  return path.replace(/^\/Users\/[^/]+/, "~");
}
