import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, resolve } from "node:path";
import type { Launch } from "./single-instance";

/** The places the back end works in; set once when the program starts. */
export interface AppFolders {
  /** Settings, recent studies, snapshots, packs: what belongs to the person, not to a study. */
  userData: string;
  /** Where new studies are made unless the person says otherwise. */
  documents: string;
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

/**
 * The folders that a launch names with `--user-data-dir=` and `--documents-dir=`, else those that
 * the system has for the purpose.
 */
export function chooseFolders(
  launch: Launch,
  system: System = { platform: process.platform, env: process.env, home: homedir() },
): Omit<AppFolders, "resources"> {
  return {
    userData: namedFolder(launch, "--user-data-dir") ?? userDataFolder(system),
    documents: namedFolder(launch, "--documents-dir") ?? documentsFolder(system),
  };
}

function namedFolder({ args, workingFolder }: Launch, option: string): string | null {
  const arg = args.findLast((arg) => arg === option || arg.startsWith(`${option}=`));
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

function documentsFolder({ platform, env, home }: System): string {
  const usual = join(home, "Documents");
  if (platform === "darwin" || platform === "win32") return usual;
  try {
    // Written by the system in the person's language: XDG_DOCUMENTS_DIR="$HOME/Dokumente"
    const names = readFileSync(join(configFolder(env, home), "user-dirs.dirs"), "utf8");
    const folder = /^\s*XDG_DOCUMENTS_DIR="(.+)"/m.exec(names)?.[1];
    return folder ? resolve(folder.replace(/^\$HOME(?=\/|$)/, home)) : usual;
  } catch {
    return usual;
  }
}

function configFolder(env: NodeJS.ProcessEnv, home: string): string {
  const folder = env.XDG_CONFIG_HOME;
  return folder && isAbsolute(folder) ? folder : join(home, ".config");
}
