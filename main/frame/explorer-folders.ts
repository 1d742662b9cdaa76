import { execFile } from "node:child_process";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

const KEY = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";
/** What Windows calls them there. */
const VALUE_NAMES = {
  Documents: "Personal",
  Desktop: "Desktop",
  Downloads: "{374DE290-123F-4565-9164-39C4925E467B}",
};

export type ExplorerFolder = keyof typeof VALUE_NAMES;

let asked: Promise<string> | undefined;

/** Where Explorer shows one of the person's folders: often in OneDrive. `null` when Windows can't tell. */
export async function findExplorerFolder(folder: ExplorerFolder): Promise<string | null> {
  asked ??= exportFolders().catch((error) => {
    console.warn("[folders] Windows doesn't tell where they are", error);
    return "";
  });
  return readExportedFolder(await asked, folder, process.env);
}

/** By way of a file, as what the program prints lacks the letters that the console doesn't know. */
async function exportFolders(): Promise<string> {
  const place = await mkdtemp(join(tmpdir(), "quillmarsh-"));
  try {
    const file = join(place, "folders.reg");
    await promisify(execFile)("reg.exe", ["export", KEY, file, "/y"], { windowsHide: true });
    return await readFile(file, "utf16le");
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** Reads a folder from what `reg export` has written: `"Personal"="D:\\Ann"`, or its bytes on several lines. */
export function readExportedFolder(
  exported: string,
  folder: ExplorerFolder,
  env: NodeJS.ProcessEnv,
): string | null {
  const lines = exported.replace(/\\\r?\n\s*/g, "").split(/\r?\n/);
  const start = `"${VALUE_NAMES[folder]}"=`;
  const value = lines.find((line) => line.startsWith(start))?.slice(start.length);
  if (value === undefined) return null;
  const bytes = /^hex\(2\):(.+)$/.exec(value)?.[1]?.replaceAll(",", "");
  const path =
    bytes === undefined
      ? value.slice(1, -1).replace(/\\(.)/g, "$1")
      : Buffer.from(bytes, "hex").toString("utf16le").replace(/\0+$/, "");
  return path.replace(/%([^%]+)%/g, (whole, name) => env[name] ?? whole) || null;
}
