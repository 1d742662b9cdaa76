import { mkdir, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isExecutable, ownEngineFolder } from "../../main/local-models/programs";
import { PROJECT } from "../../scripts/project.mjs";

const PROGRAMS = { whisper: "whisper-cli", llama: "llama-server" };

/**
 * Puts a program of the test's own in the place of an engine. `work` runs in a process by itself, as a
 * CommonJS script, and can use nothing of its own file.
 */
export async function installStandIn(
  resources: string,
  engine: keyof typeof PROGRAMS,
  work: () => unknown,
): Promise<void> {
  const script = `#!${process.execPath}\n(${work})();\n`;
  await writeFile(await makePlace(resources, engine), script, { mode: 0o755 });
}

/** Puts the engine that `npm run engines` has built there. */
export async function installBuiltEngine(
  resources: string,
  engine: keyof typeof PROGRAMS,
): Promise<void> {
  await symlink(builtEngine(engine), await makePlace(resources, engine));
}

/** Why a test of the real engines is passed over. */
export const NOT_BUILT = "this needs what `npm run engines` builds";

export function isEngineBuilt(engine: keyof typeof PROGRAMS): Promise<boolean> {
  return isExecutable(builtEngine(engine));
}

function builtEngine(engine: keyof typeof PROGRAMS): string {
  return join(ownEngineFolder(join(PROJECT, "resources"), engine, process), PROGRAMS[engine]);
}

async function makePlace(resources: string, engine: keyof typeof PROGRAMS): Promise<string> {
  const folder = ownEngineFolder(resources, engine, process);
  await mkdir(folder, { recursive: true });
  return join(folder, PROGRAMS[engine]);
}
