import { existsSync, readdirSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { isWithin } from "../../shared/paths";

type Files = typeof import("node:fs/promises");

/** How the disk behaves that `actLikeOddDisk` makes of this machine's. */
export const oddDisk = {
  /** Takes "Ruth.md" and "ruth.md" for one file, like the disks of Windows. */
  ignoresCase: false,
  /** Nobody may read it, nor what lies in it. As root a test can't lock any. */
  lockedFolder: "",
  /** Says nothing of it, nor of what lies in it, before the promise resolves. */
  silence: { folder: "", end: Promise.resolve() },
};

/** For `vi.mock("node:fs/promises", …)`. */
export function actLikeOddDisk(files: Files): Files {
  const functions = Object.entries(files).map(([name, value]) => {
    if (typeof value !== "function") return [name, value];
    const call = value as (...values: unknown[]) => Promise<unknown>;
    const run = async (path: unknown, ...others: unknown[]) => {
      const { ignoresCase, lockedFolder, silence } = oddDisk;
      if (silence.folder !== "" && isWithin(silence.folder, String(path))) await silence.end;
      if (lockedFolder !== "" && isWithin(lockedFolder, String(path))) {
        const message = `EACCES: permission denied, ${name} '${path}'`;
        throw Object.assign(new Error(message), { code: "EACCES" });
      }
      if (!ignoresCase || typeof path !== "string") return call(path, ...others);
      const found = findEntry(path);
      if (name === "realpath") return call(found).then(() => path); // as Linux has it there
      if (name !== "rename") return call(found, ...others);
      const to = resolve(String(others[0]));
      return call(found, join(findEntry(dirname(to)), basename(to)));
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
