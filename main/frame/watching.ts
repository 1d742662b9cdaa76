import type { ChokidarOptions } from "chokidar";

/**
 * What a watcher has to be told of its folder. When that is a whole drive such as "D:\", Windows names
 * what changes there without the drive, and the watcher finds nothing: so it looks through all of it.
 */
export function watchOptions(folder: string): ChokidarOptions {
  const isDrive = process.platform === "win32" && /^[A-Za-z]:\\$/.test(folder);
  return isDrive ? { backend: "polling", pollingInterval: 2000, pollingBinaryInterval: 2000 } : {};
}
