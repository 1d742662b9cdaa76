import { type ChildProcess, spawn } from "node:child_process";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { chromium, type Page } from "playwright-core";
import { onTestFinished } from "vitest";
import { FINISHED_TOUR } from "../../renderer/tour/onboarding";
import { currentBuild } from "../../scripts/builds.mjs";
import { PROJECT } from "../../scripts/project.mjs";
import { endAfterwards, type Lifetime } from "./endings";
import { makeOpener } from "./opener";
import { makeTemporaryFolder } from "./temporary-folder";

const START_TIMEOUT_MS = 30_000;
/** The program gives its last writes 5 s, and its window as long before. */
const END_TIMEOUT_MS = 15_000;

const HEADLESS = "--headless=new --remote-debugging-port=0";

/** For `env`: the browser has a microphone that beeps, and a camera. */
export const FAKE_DEVICES = {
  QUILLMARSH_BROWSER_FLAGS: `${HEADLESS} --use-fake-device-for-media-stream`,
};

interface ProgramOptions {
  /** Of an earlier start, to go on with what it has left behind. Otherwise new and empty. */
  folders?: ProgramFolders;
  /** As after `npm start --`. */
  args?: string[];
  env?: Record<string, string>;
  /**
   * Starts it as the person does, without the options that keep a run apart. The folders must then be
   * those that `env` leads to.
   */
  isPersonsOwn?: boolean;
  /** Lets the feature tour begin with the first study, as it does for everybody who is new. */
  isNewcomers?: boolean;
  /** What starts the program, where it matters: as a rule the newest build is run as it stands. */
  command?: string[];
  /** When it ends, and its new folders go: with the running test, as a rule. */
  lifetime?: Lifetime;
}

interface ProgramFolders {
  /** Stands in for the person's own, and holds the trash on Linux. */
  home: string;
  userData: string;
  documents: string;
}

interface RunningProgram {
  folders: ProgramFolders;
  /** Everything that it has printed so far. */
  output(): string;
  /** The exit code, `null` when a signal ended it. */
  ended: Promise<number | null>;
  /** Of the back end. */
  processId: number;
  /** Stops the back end for a while, with all that it was asked. Returns how to let it go on. */
  hold(): () => void;
  /** Sends a signal, and waits for the end. */
  stop(signal?: NodeJS.Signals): Promise<number | null>;
}

interface ProgramWithWindow extends RunningProgram {
  page: Page;
  /** What it has asked the system to open, which never happens here. */
  opened(): Promise<string[]>;
  /** Closes the window like a person, and waits for the program's end. */
  closeWindow(): Promise<number | null>;
}

let shared: Promise<ProgramWithWindow> | null = null;

/**
 * One program for all tests of a file, as each start keeps a core busy for seconds. A test finds it as
 * it was at first, but for changed settings, and gets a new one when the last test has failed or ended
 * it. Put studies into its documents folder: they must still be there when the window leaves them.
 */
export async function shareProgram(): Promise<ProgramWithWindow> {
  shared ??= startProgram({ lifetime: "file" });
  const program = await shared.catch((error) => {
    shared = null;
    throw error;
  });
  const { page } = program;
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  const openedBefore = (await program.opened()).length;
  onTestFinished(async ({ task }) => {
    if (task.result?.state === "pass" && (await renewPage(page, size))) return;
    shared = null;
    await program.stop();
  });
  return { ...program, opened: async () => (await program.opened()).slice(openedBefore) };
}

/** Leaves the study and forgets it. Returns `false` when the page has gone. */
async function renewPage(page: Page, size: { width: number; height: number }): Promise<boolean> {
  try {
    await page.unrouteAll({ behavior: "ignoreErrors" });
    await page.setViewportSize(size);
    await page.evaluate(async () => {
      localStorage.clear();
      await window.api.recents.write([]);
    });
    await finishTour(page);
    await page.reload();
    await page.getByRole("button", { name: "Open an existing folder" }).waitFor(); // keys count from now
    return true;
  } catch {
    return false;
  }
}

/** Starts the built program and hands back its window's page. It ends with the test. */
export async function startProgram(options: ProgramOptions = {}): Promise<ProgramWithWindow> {
  const folders = options.folders ?? (await makeFolders(options.lifetime));
  const portFile = join(folders.userData, "window", "DevToolsActivePort");
  await rm(portFile, { force: true }); // an earlier start's
  const opener = await makeOpener(options.lifetime);
  const program = await runProgram({
    ...options,
    folders,
    env: {
      ...opener.env,
      HOME: folders.home,
      XDG_DATA_HOME: join(folders.home, ".local/share"),
      QUILLMARSH_BROWSER_FLAGS: HEADLESS,
      ...options.env,
    },
  });
  const port = await Promise.race([
    readPort(portFile),
    program.ended.then(() => {
      throw new Error(`The program has ended without a window:\n${program.output()}`);
    }),
  ]);
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const [page] = browser.contexts().flatMap((context) => context.pages());
  if (!page) throw new Error(`The window has no page:\n${program.output()}`);
  await page.waitForLoadState();
  if (!options.isNewcomers) await finishTour(page);
  return {
    ...program,
    page,
    opened: opener.opened,
    async closeWindow() {
      await page.close({ runBeforeUnload: true });
      return program.ended;
    },
  };
}

/** Keeps the feature tour from a page of the program: it would begin with the first study there. */
export async function finishTour(page: Page): Promise<void> {
  await page.evaluate((record) => void Object.assign(localStorage, record), FINISHED_TOUR);
  const skipButton = page.getByRole("button", { name: "Skip the tour" });
  // With a study that opens as the program starts, it may have been quicker.
  if (await skipButton.isVisible()) await skipButton.dispatchEvent("click");
}

/** Starts the built program without looking for its window, as for a second launch. */
export async function runProgram(options: ProgramOptions = {}): Promise<RunningProgram> {
  const folders = options.folders ?? (await makeFolders(options.lifetime));
  const [command = "", ...args] = [
    ...(options.command ?? newestBuild()),
    ...(options.isPersonsOwn
      ? []
      : [`--user-data-dir=${folders.userData}`, `--documents-dir=${folders.documents}`]),
    ...(options.args ?? []),
  ];
  const child = spawn(command, args, {
    env: { ...process.env, ...options.env },
    stdio: ["ignore", "pipe", "pipe"],
  });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => {
      output += text;
    });
  }
  const ended = new Promise<number | null>((resolve) => child.on("close", resolve));
  const stop = (signal: NodeJS.Signals = "SIGTERM") => endProcess(child, ended, signal);
  const hold = () => {
    child.kill("SIGSTOP");
    return () => void child.kill("SIGCONT");
  };
  endAfterwards(() => stop(), options.lifetime);
  return { folders, output: () => output, ended, processId: child.pid ?? Number.NaN, hold, stop };
}

function newestBuild(): string[] {
  const build = currentBuild();
  if (!build) throw new Error("There is no build: `npm test` makes one");
  return [process.execPath, join(PROJECT, "scripts/launch-build.mjs"), build.folder];
}

async function makeFolders(lifetime?: Lifetime): Promise<ProgramFolders> {
  const home = await makeTemporaryFolder(lifetime);
  return { home, userData: join(home, "user data"), documents: join(home, "Documents") };
}

/** The browser writes it down once it listens. */
async function readPort(file: string): Promise<number> {
  const giveUpAt = Date.now() + START_TIMEOUT_MS;
  while (Date.now() < giveUpAt) {
    const text = await readFile(file, "utf8").catch(() => "");
    const port = /^(\d+)\n/.exec(text)?.[1];
    if (port) return Number(port);
    await sleep(20);
  }
  throw new Error("The program's window did not open in time");
}

async function endProcess(
  child: ChildProcess,
  ended: Promise<number | null>,
  signal: NodeJS.Signals,
): Promise<number | null> {
  child.kill(signal); // does nothing when it has ended
  const timer = setTimeout(() => child.kill("SIGKILL"), END_TIMEOUT_MS);
  const exitCode = await ended;
  clearTimeout(timer);
  return exitCode;
}
