/** Like "2 KB" or "5.0 GB". */
export function formatBytes(bytes: number): string {
  const [kilo, mega, giga] = [1024, 1024 ** 2, 1024 ** 3];
  if (bytes < kilo) return `${bytes} B`;
  if (bytes < mega) return `${Math.round(bytes / kilo)} KB`;
  if (bytes < giga) return `${(bytes / mega).toFixed(1)} MB`;
  return `${(bytes / giga).toFixed(1)} GB`;
}
