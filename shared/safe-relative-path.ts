/**
 * A path from outside that may be put behind a folder without leading out of it, with "/" between its
 * segments; `null` for any other, and for one that names the folder itself.
 */
export function safeRelativePath(value: unknown): string | null {
  if (typeof value !== "string" || /^([\\/]|[A-Za-z]:)/.test(value)) return null;
  const segments = value.split(/[\\/]+/).filter((segment) => segment !== "" && segment !== ".");
  return segments.includes("..") ? null : segments.join("/") || null;
}
