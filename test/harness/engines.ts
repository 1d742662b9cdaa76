import { mkdir, readdir, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ENGINES, isExecutable, ownEngineFolder } from "../../main/local-models/programs";
import { currentBuild } from "../../scripts/builds.mjs";
import { PROJECT } from "../../scripts/project.mjs";
import { makeTemporaryFolder } from "./temporary-folder";

/** Windows starts no script in the place of a program. */
export const canStandIn = process.platform !== "win32";

/**
 * Puts a program of the test's own in the place of an engine. `work` runs in a process by itself, as a
 * CommonJS script, and can use nothing of its own file.
 */
export async function installStandIn(
  resources: string,
  engine: keyof typeof ENGINES,
  work: () => unknown,
): Promise<void> {
  const script = `#!${process.execPath}\n(${work})();\n`;
  await writeFile(await makePlace(resources, engine), script, { mode: 0o755 });
}

/** What starts the program with a stand-in for an engine: the `command` of `startProgram`. */
export async function commandWithStandIn(
  engine: keyof typeof ENGINES,
  work: () => unknown,
): Promise<string[]> {
  const shipped = join(PROJECT, "resources");
  const resources = await makeTemporaryFolder();
  for (const name of await readdir(shipped)) {
    if (name !== engine) await symlink(join(shipped, name), join(resources, name));
  }
  await installStandIn(resources, engine, work);
  const build = currentBuild();
  if (!build) throw new Error("There is no build: `npm test` makes one");
  const launch = join(resources, "launch.mjs");
  const [launching, folder, resourcesFolder] = [
    join(PROJECT, "scripts/launching.mjs"),
    build.folder,
    resources,
  ].map((path) => JSON.stringify(path));
  await writeFile(
    launch,
    `import { launchOptions, loadLauncher } from ${launching};
const { launch } = await loadLauncher(${folder});
const options = launchOptions(${folder}, process.argv.slice(2));
await launch({ ...options, resourcesFolder: ${resourcesFolder} });
`,
  );
  return [process.execPath, launch];
}

/** Puts the engine that `npm run engines` has built there. */
export async function installBuiltEngine(
  resources: string,
  engine: keyof typeof ENGINES,
): Promise<void> {
  await symlink(builtEngine(engine), await makePlace(resources, engine));
}

/** Why a test of the real engines is passed over. */
export const NOT_BUILT = "this needs what `npm run engines` builds";

export function isEngineBuilt(engine: keyof typeof ENGINES): Promise<boolean> {
  return isExecutable(builtEngine(engine));
}

function builtEngine(engine: keyof typeof ENGINES): string {
  return join(ownEngineFolder(join(PROJECT, "resources"), engine, process), ENGINES[engine]);
}

async function makePlace(resources: string, engine: keyof typeof ENGINES): Promise<string> {
  const folder = ownEngineFolder(resources, engine, process);
  await mkdir(folder, { recursive: true });
  return join(folder, ENGINES[engine]);
}
