import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { chooseFolders, setAppFolders } from "./frame/folders";
import { focusMainWindow, openMainWindow } from "./frame/main-window";
import { startPageServer } from "./frame/page-server";
import { isProgramQuitting, quit } from "./frame/quitting";
import * as singleInstance from "./frame/single-instance";
import { startAtUsualPort } from "./frame/usual-port";
import { hasDisplay } from "./host/chromium/browser.mjs";
import { createChromiumDesktop } from "./host/chromium/desktop";
import { setDesktop } from "./host/types";
import { readStoredTheme } from "./settings/stored-theme";

export interface LaunchOptions extends singleInstance.Launch {
  /** The build to run: the page lies in its `renderer/`. */
  buildFolder: string;
  /** What ships with the program. */
  resourcesFolder: string;
}

/** Hands this launch to the program that runs already; the answer is false when none does. */
export function handOver({ args, workingFolder }: LaunchOptions): Promise<boolean> {
  const launch = { args, workingFolder };
  return singleInstance.handOver(chooseFolders(launch).userData, launch);
}

/** Starts the program, unless one runs already and takes over. */
export async function launch(options: LaunchOptions): Promise<void> {
  const { args, workingFolder, resourcesFolder } = options;
  const folders = chooseFolders(options);
  setAppFolders({ ...folders, resources: resourcesFolder });

  let started: Promise<string | null> | undefined;
  const isFirst = await singleInstance.enforceSingleInstanceOrQuit(
    folders.userData,
    { args, workingFolder },
    async () => {
      const readyLine = await started;
      if (isProgramQuitting()) throw new Error("The program is about to end");
      await focusMainWindow();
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
  if (hasDisplay() && !options.args.includes("--no-window")) {
    opening = openMainWindow({ address: `${server.origin}/`, key, earlier }, quit).then(
      () => true,
      (error: Error) => {
        console.warn(error.message);
        return false;
      },
    );
  }
  // The browser takes most of the start, so the back end loads meanwhile.
  const { startBackEnd } = await import("./index");
  startBackEnd();

  if (await opening) return null;
  const readyLine = `Quillmarsh is ready: ${server.origin}/#key=${key}`;
  console.log(readyLine);
  return readyLine;
}
