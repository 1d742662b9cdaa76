import { existsSync, readdirSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";

type Files = typeof import("node:fs/promises");

/** `node:fs/promises` as on a disk that takes "Ruth.md" and "ruth.md" for one file, like those of Windows. */
export function ignoreCase(files: Files): Files {
  const functions = Object.entries(files).map(([name, value]) => {
    if (typeof value !== "function") return [name, value];
    const call = value as (...values: unknown[]) => Promise<unknown>;
    const run = (path: unknown, ...others: unknown[]) => {
      const found = typeof path === "string" ? findEntry(path) : path;
      if (name === "realpath") return call(found).then(() => path); // as Linux has it there
      if (name === "rename") {
        const to = resolve(String(others[0]));
        return call(found, join(findEntry(dirname(to)), basename(to)));
      }
      return call(found, ...others);
    };
    return [name, run];
  });
  return Object.fromEntries(functions);
}

/** The path as the disk writes it. */
function findEntry(path: string): string {
  const folder = dirname(path);
  if (folder === path || existsSync(path)) return path;
  const found = findEntry(folder);
  const names = existsSync(found) ? readdirSync(found) : [];
  const key = basename(path).toLowerCase();
  return join(found, names.find((name) => name.toLowerCase() === key) ?? basename(path));
}
