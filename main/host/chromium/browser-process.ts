import { type ChildProcess, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { readFile, readlink, realpath, rm, stat, writeFile } from "node:fs/promises";
import { homedir, hostname } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import { FEEDBACK_URL } from "../../../shared/deployment";
import { atomicWriteFile } from "../../frame/atomic-write";
import { appFolders } from "../../frame/folders";
import { makeFolder } from "../../frame/make-folder";
import { findBrowser, NO_WINDOW_MESSAGE } from "./browser.mjs";
import { DevTools } from "./dev-tools";

/** A display on another machine may never answer. */
const START_TIMEOUT_MS = 30_000;
const BUSY_PROFILE_TIMEOUT_MS = 10_000;
const END_TIMEOUT_MS = 5000;

interface BrowserOptions {
  address: string;
  width: number;
  height: number;
}

/** The browser that draws the program's window, and nothing else. */
interface BrowserProcess {
  devTools: DevTools;
  ended: Promise<void>;
  /** Resolves when it has ended, by force if need be. */
  end(): Promise<void>;
}

/** Starts the browser with the program's page. Fails when it can't show a window. */
export async function startBrowser(
  options: BrowserOptions,
  userDataFolder: string,
): Promise<BrowserProcess> {
  const program = findBrowser();
  if (!program) throw new Error(NO_WINDOW_MESSAGE);
  const profileFolder = await prepareProfile(program, userDataFolder);
  const flags = browserFlags({ ...options, profileFolder });

  const giveUpAt = Date.now() + BUSY_PROFILE_TIMEOUT_MS;
  for (;;) {
    const browser = await tryToStart(program, flags);
    if (browser) return browser;
    // After a crash of this program its last browser may take a moment to end.
    if (Date.now() > giveUpAt) throw new Error(`Another browser uses the folder ${profileFolder}`);
    await sleep(200);
  }
}

/** `null` when another browser still uses the profile: then the new one ends at once. */
async function tryToStart(program: string, flags: string[]): Promise<BrowserProcess | null> {
  const child = spawn(program, flags, {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    // In a process group of its own, or Ctrl+C in the terminal would close the window before the
    // page can send what it holds. Windows spares it anyway.
    detached: process.platform !== "win32",
  });
  const ended = new Promise<void>((resolve) => {
    child.on("exit", () => resolve());
    child.on("error", () => resolve()); // it could not even start
  });
  const [, , , commands, events] = child.stdio;
  const devTools = new DevTools(commands as Writable, events as Readable);

  const hasStarted = await Promise.race([
    devTools.send("Browser.getVersion").then(
      () => true,
      () => ended.then(() => false),
    ),
    sleep(START_TIMEOUT_MS, false, { ref: false }),
  ]);
  if (hasStarted) return { devTools, ended, end: () => endBrowser(child, ended, devTools) };
  if (child.exitCode === 0) return null;
  kill(child);
  throw new Error(`The window can't be opened, as ${program} does not start.`);
}

async function endBrowser(
  child: ChildProcess,
  ended: Promise<void>,
  devTools: DevTools,
): Promise<void> {
  devTools.tell("Browser.close");
  await Promise.race([ended, sleep(END_TIMEOUT_MS, null, { ref: false })]);
  kill(child);
}

function kill(child: ChildProcess): void {
  if (child.exitCode !== null || child.signalCode !== null || !child.pid) return;
  if (process.platform === "win32") child.kill();
  else process.kill(-child.pid, "SIGKILL");
}

export function browserFlags(options: BrowserOptions & { profileFolder: string }): string[] {
  const isRoot = process.getuid?.() === 0;
  return [
    `--app=${options.address}`,
    `--user-data-dir=${options.profileFolder}`,
    "--remote-debugging-pipe",
    `--window-size=${options.width},${options.height}`,
    "--class=Quillmarsh",

    "--no-first-run",
    "--no-default-browser-check",
    "--disable-search-engine-choice-screen",
    "--hide-crash-restore-bubble",
    // Started with an administrator's rights, it would start itself anew on Windows, and be out of reach.
    "--do-not-de-elevate",
    // No password is ever stored, so nobody needs to unlock a keychain for it.
    "--password-store=basic",
    "--use-mock-keychain",

    // The browser reports, updates and asks home in many ways, and new versions find new ones. All of
    // them end at this program's own server, which refuses. The page's address is exempt, and so is
    // the one that the page sends feedback to.
    `--proxy-server=${new URL(options.address).host}`,
    `--proxy-bypass-list=${new URL(FEEDBACK_URL).host}`,
    "--disable-background-networking",

    // Without the second, a bar in the window complains about the first.
    ...(isRoot ? ["--no-sandbox", "--test-type"] : []),
    ...(process.env.QUILLMARSH_DEV ? ["--auto-open-devtools-for-tabs"] : []),
    ...(process.env.QUILLMARSH_BROWSER_FLAGS?.split(/\s+/).filter(Boolean) ?? []),
  ];
}

/** What a person would otherwise be asked about in the window. */
const FIRST_PREFERENCES = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

/** Under the name by which the browser looks for it: the numbers are those of its format. */
const DICTIONARY = "en-US-10-2.bdic";

async function prepareProfile(program: string, userDataFolder: string): Promise<string> {
  let folder = join(userDataFolder, "window");
  if (await isSnap(program)) {
    // A snap may not write into hidden folders, where the user data usually lies, but into its own.
    const hash = createHash("sha256").update(userDataFolder).digest("hex").slice(0, 16);
    folder = join(homedir(), "snap/chromium/common/quillmarsh", hash);
  }
  const preferences = join(folder, "Default", "Preferences");
  await makeFolder(join(folder, "Default"));
  await writeFile(preferences, JSON.stringify(FIRST_PREFERENCES), { flag: "wx" }).catch(() => {});
  if (process.platform === "linux") await provideDictionary(folder);
  await removeForeignLock(folder);
  return folder;
}

/**
 * Without it the browser would fetch the words that it checks spelling by, and reach nobody. Who has the
 * system in another language writes in that, and would see every word underlined. Other systems have a
 * spell checker of their own.
 */
async function provideDictionary(profileFolder: string): Promise<void> {
  const target = join(profileFolder, "Dictionaries", DICTIONARY);
  const { locale } = Intl.DateTimeFormat().resolvedOptions();
  try {
    if (!/^en\b/.test(locale)) return await rm(target, { force: true });
    const words = await readFile(join(appFolders().resources, "dictionaries", DICTIONARY));
    const known = await stat(target).catch(() => null);
    if (known?.size !== words.length) await atomicWriteFile(target, words);
  } catch (error) {
    console.error("[window] no spell check", error); // one can write without
  }
}

/**
 * A crash leaves the browser's lock behind. When the computer has another name since, as in another
 * network, the browser would take it for that of another computer and not start.
 */
async function removeForeignLock(profileFolder: string): Promise<void> {
  const lock = join(profileFolder, "SingletonLock");
  const owner = await readlink(lock).catch(() => null); // as in "anns-laptop-4711", with the process
  if (owner !== null && owner.replace(/-\d+$/, "") !== hostname()) await rm(lock, { force: true });
}

async function isSnap(program: string): Promise<boolean> {
  if (process.platform !== "linux") return false;
  const path = await realpath(program);
  if (path === "/usr/bin/snap" || path.startsWith("/snap/")) return true;
  // Ubuntu's package holds a script that starts the snap.
  const isUbuntuScript = path === "/usr/bin/chromium-browser";
  return isUbuntuScript && (await readFile(path, "latin1")).includes("/snap/bin/");
}
