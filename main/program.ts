import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { chooseFolders, setAppFolders } from "./frame/folders";
import { focusMainWindow, openMainWindow } from "./frame/main-window";
import { optionsOf } from "./frame/options.mjs";
import { startPageServer } from "./frame/page-server";
import { isProgramQuitting, quit } from "./frame/quitting";
import * as singleInstance from "./frame/single-instance";
import { startAtUsualPort } from "./frame/usual-port";
import { hasDisplay } from "./host/chromium/browser.mjs";
import { createChromiumDesktop } from "./host/chromium/desktop";
import { setDesktop } from "./host/types";
import type { LaunchOptions } from "./launch-options";
import { readStoredTheme } from "./settings/settings-file";

/** Takes the lock of the user-data folder and starts the program, unless one that runs takes over. */
export async function runProgram(options: LaunchOptions): Promise<void> {
  const { args, workingFolder, resourcesFolder } = options;
  const folders = chooseFolders(options);
  setAppFolders({ ...folders, resources: resourcesFolder });

  let started: Promise<string | null> | undefined;
  const isFirst = await singleInstance.enforceSingleInstanceOrQuit(
    folders.userData,
    { args, workingFolder },
    async (launch) => {
      const readyLine = await started;
      if (isProgramQuitting()) throw new Error("The program is about to end");
      await focusMainWindow(); // fails when it is closing: what was handed over is for the next start
      const { openInputs } = await import("./opened-inputs/opened-inputs");
      await openInputs(launch);
      return readyLine ?? null;
    },
  );
  if (!isFirst) return;

  // Node.js would end with the first promise that nobody waits for, and the window with it.
  for (const event of ["unhandledRejection", "uncaughtException"]) {
    process.on(event, (error) => console.error("[main] a failure that nobody expected", error));
  }
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => void quit());

  started = start(options, folders.userData);
  try {
    await started;
  } catch (error) {
    console.error(error);
    process.exit(1);
  }
}

/** Returns the line that tells where the program is, when it has no window of its own. */
async function start(options: LaunchOptions, userDataFolder: string): Promise<string | null> {
  const key = randomBytes(32).toString("base64url");
  let opening = Promise.resolve(false);
  const { server, earlier } = await startAtUsualPort(userDataFolder, (port) =>
    startPageServer({
      port,
      key,
      pageFolder: join(options.buildFolder, "renderer"),
      async theme() {
        await opening; // the window may have to fetch the page's local storage first
        return readStoredTheme(userDataFolder);
      },
    }),
  );

  setDesktop(createChromiumDesktop(userDataFolder));
  if (hasDisplay() && !optionsOf(options.args).includes("--no-window")) {
    opening = openMainWindow({ address: `${server.origin}/`, key, earlier }, quit).then(
      () => true,
      (error: Error) => {
        console.warn(error.message);
        return false;
      },
    );
  }
  // The browser takes most of the start, so the back end loads meanwhile.
  const { startBackEnd, startBesideWindow } = await import("./index");
  startBackEnd();

  const hasWindow = await opening;
  startBesideWindow(options);
  if (hasWindow) return null;
  const readyLine = `Quillmarsh is ready: ${server.origin}/#key=${key}`;
  console.log(readyLine);
  return readyLine;
}
