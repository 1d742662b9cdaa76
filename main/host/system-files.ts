import { execFile, spawn } from "node:child_process";
import { lstat } from "node:fs/promises";
import { basename, dirname, join, parse, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { isMarkdownName } from "../../shared/paths";
import { exists } from "../study/real-places";

/**
 * How long an opener may take to say that it has failed. On a bare desktop it lives as long as the
 * program that it has started.
 */
const OPENER_TIMEOUT_MS = 2000;

/** Moves a file or folder to the system's trash. When that fails, it stays where it is. */
export async function moveToTrash(path: string): Promise<void> {
  const stats = await lstat(path); // the package reports success for what isn't there
  const { default: trash } = await import("trash");
  try {
    // Or it would read the name as a pattern, and "Acts [12].md" would take "Acts 1.md" along.
    await trash(path, { glob: false });
  } catch (error) {
    if (!(await lacksTrash(path, error as TrashFailure))) throw error;
    const kind = stats.isDirectory() ? "folder" : isMarkdownName(path) ? "note" : "file";
    const manager = process.platform === "darwin" ? "the Finder" : "Explorer";
    throw new Error(`This disk has no trash. Delete the ${kind} in ${manager}`);
  }
}

/** How the program has ended that moves things to the trash of macOS or Windows. */
interface TrashFailure {
  code?: number | string;
  stderr?: string;
}

/** What Windows answers when an item could only be deleted for good, and that program gives up. */
const GIVEN_UP = [0x80004004, 0x800704c7, 0x80270000];

/** Whether a disk has no trash, like most sticks and network drives. */
export async function lacksTrash(
  path: string,
  { code, stderr = "" }: TrashFailure,
  platform = process.platform,
): Promise<boolean> {
  if (platform === "darwin") return /because the volume .+ doesn.t have one/.test(stderr);
  if (platform !== "win32") return false;
  return GIVEN_UP.includes(Number(code)) || !(await exists(join(parse(path).root, "$RECYCLE.BIN")));
}

/** Opens a file or folder with the program that the system has for it. */
export async function openPath(path: string): Promise<void> {
  await lstat(path); // a missing file fails with a clear reason
  if (await hasOpened(path)) return;
  throw new Error(`The system has no program that opens "${basename(path)}"`);
}

async function hasOpened(path: string): Promise<boolean> {
  const { default: open } = await import("open");
  const opener = await open(path);
  const exitCode = await new Promise((resolve) => {
    if (opener.exitCode !== null) resolve(opener.exitCode);
    opener.once("exit", resolve);
    setTimeout(resolve, OPENER_TIMEOUT_MS).unref();
  });
  return !exitCode;
}

/** Shows a file or folder in the system's file manager, selected where that is possible. */
export async function revealInFolder(path: string): Promise<void> {
  if (process.platform === "darwin") {
    await run("open", ["-R", resolve(path)]);
  } else if (process.platform === "win32") {
    // Its own way of quoting. It ends with an error code even when all went well.
    const selection = `/select,"${resolve(path).replaceAll('"', "")}"`;
    spawn("explorer.exe", [selection], { windowsVerbatimArguments: true }).on("error", () => {});
  } else {
    const isShown = await askFileManager(path).then(
      () => true,
      () => hasOpened(dirname(resolve(path))),
    );
    if (!isShown) throw new Error("The system has no file manager that shows folders");
  }
}

const run = promisify(execFile);

/** Every larger desktop of Linux has a file manager that answers to this. */
async function askFileManager(path: string): Promise<void> {
  const address = pathToFileURL(path).href.replaceAll(",", "%2C"); // a comma parts the files
  await run("dbus-send", [
    "--session",
    "--print-reply",
    "--dest=org.freedesktop.FileManager1",
    "/org/freedesktop/FileManager1",
    "org.freedesktop.FileManager1.ShowItems",
    `array:string:${address}`,
    "string:",
  ]);
}
