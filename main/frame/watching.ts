import type { Stats } from "node:fs";
import type { ChokidarOptions } from "chokidar";
import { isCanvasName, isMarkdownName } from "../../shared/paths";

/**
 * What a watcher has to be told of its folder, of which it leaves out what `isIgnored` names. When that is a
 * whole drive such as "D:\", Windows names what changes there without the drive, and the watcher finds
 * nothing: so it looks through all of it, and only at notes and canvases, as people keep films there, too.
 */
export function watchOptions(
  folder: string,
  isIgnored: (path: string) => boolean,
  platform = process.platform,
): ChokidarOptions {
  if (platform !== "win32" || !/^[A-Za-z]:\\$/.test(folder)) return { ignored: isIgnored };
  const isOther = (path: string, stats?: Stats) =>
    stats?.isFile() === true && !isMarkdownName(path) && !isCanvasName(path);
  return {
    ignored: (path, stats) => isIgnored(path) || isOther(path, stats),
    backend: "polling",
    pollingInterval: 2000,
    pollingBinaryInterval: 2000,
  };
}
