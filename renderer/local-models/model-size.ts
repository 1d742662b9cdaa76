const KB = 1024;
const MB = KB * KB;
const GB = KB * MB;

/** How much of a model has arrived, or how large its file is: "74 MB", "1.51 GB". */
export function formatModelSize(bytes: number): string {
  if (bytes < MB) return `${(bytes / KB).toFixed(0)} KB`;
  if (bytes < GB) return `${(bytes / MB).toFixed(0)} MB`;
  return `${(bytes / GB).toFixed(2)} GB`;
}

/** `share` of `total` in whole percent; 0 as long as the total is unknown. */
export function toPercent(share: number, total: number): number {
  return total > 0 ? Math.round((share / total) * 100) : 0;
}
