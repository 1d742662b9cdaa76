import { execFile } from "node:child_process";
import { chmod, readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, isAbsolute, join } from "node:path";
import { promisify } from "node:util";
import { atomicWriteFile } from "../../frame/atomic-write";
import type { StartCommand } from "./registration";

const DESKTOP_FILE = "quillmarsh.desktop";
const SCHEME = "x-scheme-handler/quillmarsh";

const run = promisify(execFile);

/** Adds the program to the person's applications and gives it the links of its scheme. */
export async function registerOnLinux(command: StartCommand, iconPath: string): Promise<void> {
  const { XDG_DATA_HOME: named = "" } = process.env;
  const dataFolder = isAbsolute(named) ? named : join(homedir(), ".local/share");
  const script = join(dataFolder, "quillmarsh", "start");
  const applications = join(dataFolder, "applications");
  await writeIfChanged(script, startScript(command), 0o755);
  const entry = desktopEntry(script, iconPath);
  const isNew = await writeIfChanged(join(applications, DESKTOP_FILE), entry, 0o644);
  if (isNew) {
    // The list of who opens what; without this program the desktop has none.
    await run("update-desktop-database", [applications]).catch(() => {});
  }
  const { stdout } = await run("xdg-mime", ["query", "default", SCHEME]);
  // A new entry alone is found too, but only until another program claims the links.
  if (isNew || stdout.trim() !== DESKTOP_FILE) {
    await run("xdg-mime", ["default", DESKTOP_FILE, SCHEME]);
  }
}

/** A script of its own, because `xdg-open` by itself understands no quotes in a desktop entry. */
export function startScript({ program, script }: StartCommand): string {
  return `#!/bin/sh
# Written by Quillmarsh whenever it starts from another place.
export PATH=${quoteForShell(dirname(program))}:"$PATH"
exec ${quoteForShell(program)} ${quoteForShell(script)} -- "$@"
`;
}

/** Markdown files keep their usual program: this one only joins those that can open them. */
export function desktopEntry(script: string, iconPath: string): string {
  return `[Desktop Entry]
Type=Application
Name=Quillmarsh
Comment=Bible study in a folder of plain notes
Exec=${quoteForExec(script)} %U
Icon=${iconPath.replaceAll("\\", "\\\\")}
Terminal=false
Categories=Office;Education;
MimeType=${SCHEME};text/markdown;
StartupWMClass=Quillmarsh
`;
}

function quoteForShell(text: string): string {
  return `'${text.replaceAll("'", "'\\''")}'`;
}

function quoteForExec(path: string): string {
  const text = path.replaceAll("%", "%%");
  if (/^[\w/.%+@-]+$/.test(text)) return text;
  // A backslash is doubled once for the quotes and once for the entry.
  return `"${text.replace(/["`$\\]/g, "\\$&").replaceAll("\\", "\\\\")}"`;
}

/** Returns whether anything had to be written. */
async function writeIfChanged(path: string, text: string, mode: number): Promise<boolean> {
  const isNew = (await readFile(path, "utf8").catch(() => null)) !== text;
  if (isNew) await atomicWriteFile(path, text);
  await chmod(path, mode);
  return isNew;
}
