import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { findBrowser, NO_BROWSER_MESSAGE } from "../main/host/chromium/browser.mjs";
import { run, runStep } from "./processes.mjs";
import { PROJECT } from "./project.mjs";

/** Installs the packages that package-lock.json names, unless they are there already. */
export async function installPackages() {
  if (arePackagesInstalled(PROJECT)) return;
  console.log("Installing packages…");
  // Without --include=dev, NODE_ENV=production leaves out what builds the program. As it usually tries
  // again, npm would need six minutes to find out that there is no network.
  const options = ["--include=dev", "--loglevel=error", "--fetch-retries=1"];
  const command = [...npmCommand(), "ci", ...options, "--fetch-retry-mintimeout=1000"];
  await runStep("Installing the packages", command).catch(({ message }) => {
    const isOffline = OFFLINE_RE.test(message);
    throw new Error(isOffline ? `${message} Is this machine connected to the internet?` : message);
  });
}

/** What npm says when it reaches nobody. */
const OFFLINE_RE = /\b(EAI_AGAIN|ENOTFOUND|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED|ETIMEDOUT)\b/;

/** What starts npm. Windows can't start "npm.cmd" without a shell, but Node.js runs npm's own script. */
export function npmCommand() {
  // A click on a link starts the program without npm. On Windows its script lies beside Node.js.
  const besideNode = join(dirname(process.execPath), "node_modules", "npm", "bin", "npm-cli.js");
  const script = process.env.npm_execpath || (existsSync(besideNode) ? besideNode : null);
  return script ? [process.execPath, script] : ["npm"];
}

/**
 * Compares package-lock.json with the record that npm leaves after a complete installation.
 * @param {string} folder
 */
export function arePackagesInstalled(folder) {
  const installed = readLockedPackages(join(folder, "node_modules", ".package-lock.json"));
  const wanted = readLockedPackages(join(folder, "package-lock.json"));
  return Object.entries(wanted).every(([place, { version, integrity, optional }]) => {
    if (place === "") return true; // the project itself
    const found = installed[place];
    if (!found) return optional === true; // a native package of another system
    return found.version === version && found.integrity === integrity;
  });
}

/**
 * @param {string} file
 * @returns {Record<string, { version?: string, integrity?: string, optional?: boolean }>}
 */
function readLockedPackages(file) {
  try {
    return JSON.parse(readFileSync(file, "utf8")).packages;
  } catch {
    return {};
  }
}

/** Installs Chromium where the machine has no browser and the person may install packages. */
export async function installBrowser() {
  if (findBrowser()) return;
  const packageName = debianKind() === "ubuntu" ? "chromium-browser" : "chromium";
  await installSystemPackages("Chromium", [packageName]);
  if (!findBrowser()) throw new Error(NO_BROWSER_MESSAGE);
}

/** Does the same for a keyring, which the tests of stored keys are passed over without. */
export async function installKeyring() {
  const { error } = spawnSync("gnome-keyring-daemon", ["--version"], { stdio: "ignore" });
  if (error) await installSystemPackages("a keyring", ["gnome-keyring", "dbus"]);
}

/**
 * Says why when it fails, and does nothing where it can't be done.
 * @param {string} what
 * @param {string[]} packages as Debian names them
 */
async function installSystemPackages(what, packages) {
  const asRoot = debianKind() && rootCommand();
  if (!asRoot) return;
  console.log(`Installing ${what}…`);
  const aptGet = [...asRoot, "env", "DEBIAN_FRONTEND=noninteractive", "apt-get", "-y"];
  // One source that can't be reached fails the update, and the package may still be found.
  await run([...aptGet, "update"]);
  // The system's own updates may hold the lock just now.
  const install = ["-o", "DPkg::Lock::Timeout=300", "install", ...packages];
  await runStep(`Installing ${what}`, [...aptGet, ...install]).catch(({ message }) =>
    console.error(message),
  );
}

/** Tells Debian and its relatives from Ubuntu, which has other names; `null` on other systems. */
function debianKind() {
  try {
    const system = readFileSync("/etc/os-release", "utf8");
    if (/^ID=ubuntu$/m.test(system)) return "ubuntu";
    return /^ID(_LIKE)?=.*\bdebian\b/m.test(system) ? "debian" : null;
  } catch {
    return null;
  }
}

/** What to put before a command that needs the rights of root; `null` when they can't be had. */
function rootCommand() {
  if (process.getuid?.() === 0) return [];
  const { status } = spawnSync("sudo", ["-n", "true"], { stdio: "ignore" });
  return status === 0 ? ["sudo", "-n"] : null;
}
