import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, join, resolve } from "node:path";
import { type ExplorerFolder, findExplorerFolder } from "./explorer-folders";
import { optionsOf } from "./options.mjs";
import type { Launch } from "./single-instance";

/** The places the back end works in; set once when the program starts. */
export interface AppFolders {
  /** Settings, recent studies, snapshots, packs: what belongs to the person, not to a study. */
  userData: string;
  /** Where new studies are made, if the launch names a folder for them. */
  documents: string | null;
  /** What ships with the program: the built-in text, the starter study, the changelog. */
  resources: string;
}

/** The machine, as far as it decides about folders. */
interface System {
  platform: NodeJS.Platform;
  env: NodeJS.ProcessEnv;
  home: string;
}

let current: AppFolders | null = null;

export function setAppFolders(folders: AppFolders): void {
  current = folders;
}

export function appFolders(): AppFolders {
  if (!current) throw new Error("The program's folders are not set yet");
  return current;
}

/** Where new studies are made unless the person says otherwise. */
export async function documentsFolder(): Promise<string> {
  return appFolders().documents ?? (await personalFolder("Documents"));
}

/** The folders that a launch names. For the user data the system has one, too. */
export function chooseFolders(
  launch: Launch,
  system = thisSystem(),
): Omit<AppFolders, "resources"> {
  return {
    userData: namedFolder(launch, "--user-data-dir") ?? userDataFolder(system),
    documents: namedFolder(launch, "--documents-dir"),
  };
}

/** One of the folders that every person has, wherever the system keeps it. */
export async function personalFolder(
  name: ExplorerFolder,
  { platform, env, home } = thisSystem(),
): Promise<string> {
  const usual = join(home, name);
  if (platform === "darwin") return usual;
  if (platform === "win32") return (await findExplorerFolder(name)) ?? usual;
  try {
    // Written by the system in the person's language: XDG_DOCUMENTS_DIR="$HOME/Dokumente"
    const names = await readFile(join(configFolder(env, home), "user-dirs.dirs"), "utf8");
    const key = name === "Downloads" ? "DOWNLOAD" : name.toUpperCase();
    const folder = new RegExp(`^\\s*XDG_${key}_DIR="(.+)"`, "m").exec(names)?.[1];
    return folder ? resolve(folder.replace(/^\$HOME(?=\/|$)/, home)) : usual;
  } catch {
    return usual;
  }
}

/** What people call it: on the disk it has another name. */
export const ICLOUD_NAME = "iCloud Drive";

/** Where macOS keeps what a person has in iCloud Drive. */
export function iCloudFolder(): string {
  return join(homedir(), "Library", "Mobile Documents", "com~apple~CloudDocs");
}

function thisSystem(): System {
  return { platform: process.platform, env: process.env, home: homedir() };
}

function namedFolder({ args, workingFolder }: Launch, option: string): string | null {
  const arg = optionsOf(args).findLast((arg) => arg === option || arg.startsWith(`${option}=`));
  if (arg === undefined) return null;
  const folder = arg.slice(option.length + 1);
  if (folder === "") throw new Error(`Please name the folder: ${option}=<folder>`);
  return resolve(workingFolder, folder);
}

function userDataFolder({ platform, env, home }: System): string {
  const name = "Quillmarsh";
  if (platform === "darwin") return join(home, "Library", "Application Support", name);
  if (platform === "win32") return join(env.APPDATA || join(home, "AppData", "Roaming"), name);
  return join(configFolder(env, home), name);
}

function configFolder(env: NodeJS.ProcessEnv, home: string): string {
  const folder = env.XDG_CONFIG_HOME;
  return folder && isAbsolute(folder) ? folder : join(home, ".config");
}
