// Plain JavaScript, because `npm start` asks for the browser before anything is installed or built.
import { accessSync, constants } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

const REQUEST =
  "Quillmarsh shows its window in Chromium, Chrome or Edge: please install one of them";
/** What a person reads where no browser is found and none could be installed. */
export const NO_BROWSER_MESSAGE = `${REQUEST}.`;
/** The same as the program starts, which then prints its address. */
export const NO_WINDOW_MESSAGE = `${REQUEST}, or open the address below in another browser.`;

const LINUX_COMMANDS = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
];
const MAC_PROGRAMS = ["Google Chrome", "Chromium", "Microsoft Edge"];
const WINDOWS_PROGRAMS = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Chromium\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
];

/**
 * The full path of the browser that draws the window, `null` when the machine has none.
 * @returns {string | null}
 */
export function findBrowser() {
  return places().find(isProgram) ?? null;
}

/** Whether a window can show at all. Linux names its display in the environment. */
export function hasDisplay() {
  const { env, platform } = process;
  const isHeadless = env.QUILLMARSH_BROWSER_FLAGS?.includes("--headless");
  return platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY || isHeadless);
}

/** @returns {string[]} */
function places() {
  const { env } = process;
  if (env.QUILLMARSH_BROWSER) return [env.QUILLMARSH_BROWSER];
  if (process.platform === "darwin") {
    return MAC_PROGRAMS.flatMap((name) =>
      ["/Applications", join(homedir(), "Applications")].map((folder) =>
        join(folder, `${name}.app`, "Contents", "MacOS", name),
      ),
    );
  }
  if (process.platform === "win32") {
    const folders = [env.ProgramFiles, env["ProgramFiles(x86)"], env.LOCALAPPDATA];
    return WINDOWS_PROGRAMS.flatMap((program) =>
      folders.flatMap((folder) => (folder ? [join(folder, program)] : [])),
    );
  }
  // A desktop's menu may start the program with a short PATH, without the folder of snaps.
  const folders = [...(env.PATH ?? "").split(delimiter), "/usr/bin", "/snap/bin"];
  return LINUX_COMMANDS.flatMap((command) =>
    folders.flatMap((folder) => (folder ? [join(folder, command)] : [])),
  );
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
