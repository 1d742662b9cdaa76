import { constants } from "node:fs";
import { access } from "node:fs/promises";
import { join } from "node:path";
import { appFolders } from "../frame/folders";

/** The local engines, each with the name of its program. */
export const ENGINES = { whisper: "whisper-cli", llama: "llama-server" };
type Engine = keyof typeof ENGINES;

/** The program of a local engine. */
export interface EngineProgram {
  path: string;
  /** Where it has its libraries, if it is the application's own copy. */
  libraryFolder: string | null;
}

/** The machine, as far as it decides where programs lie. */
export interface Machine {
  platform: NodeJS.Platform;
  arch: string;
}

const SYSTEM_FOLDERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ["/opt/homebrew/bin", "/usr/local/bin"],
  linux: ["/usr/local/bin", "/usr/bin"],
};

/** The first copy of an engine's program that the person may run, their own build before all others. */
export async function findEngineProgram(engine: Engine): Promise<EngineProgram | null> {
  for (const program of enginePlaces(engine, process)) {
    if (await isExecutable(program.path)) return program;
  }
  return null;
}

/** Where an engine's program may lie, in the order of looking. */
export function enginePlaces(engine: Engine, machine: Machine): EngineProgram[] {
  const libraryFolder = ownEngineFolder(appFolders().resources, engine, machine);
  const file = machine.platform === "win32" ? `${ENGINES[engine]}.exe` : ENGINES[engine];
  const systemFolders = SYSTEM_FOLDERS[machine.platform] ?? [];
  return [
    { path: join(libraryFolder, file), libraryFolder },
    ...systemFolders.map((folder) => ({ path: join(folder, file), libraryFolder: null })),
  ];
}

/** Where the application's own copy of an engine for a machine lies, as in "whisper/linux-x64". */
export function ownEngineFolder(
  resourcesFolder: string,
  engine: Engine,
  { platform, arch }: Machine,
): string {
  return join(resourcesFolder, engine, `${platform}-${arch === "arm64" ? "arm64" : "x64"}`);
}

/** On Windows it is enough that the file is there. */
export async function isExecutable(path: string): Promise<boolean> {
  return access(path, constants.X_OK).then(
    () => true,
    () => false,
  );
}

/** The environment of a program whose libraries lie in `folder`. */
export function withLibraries(folder: string, { platform }: Pick<Machine, "platform">) {
  const name = { darwin: "DYLD_LIBRARY_PATH", linux: "LD_LIBRARY_PATH" }[platform as string];
  if (!name) return process.env;
  const before = process.env[name];
  return { ...process.env, [name]: before ? `${folder}:${before}` : folder };
}
