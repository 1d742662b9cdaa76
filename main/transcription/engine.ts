/*
 * Finds the transcriber, explains its absence in words for the person, and prepares the
 * environment that it starts with. The status rests on the same search that gives a job its
 * program, so the two follow the same rules.
 */
import { join } from "node:path";
import type { EngineStatus } from "../../shared/transcription";
import { type EngineProgram, findEngineProgram, withLibraries } from "../local-models/programs";

/** Where the transcriber lies, or `null`. */
export async function resolveWhisperBinary(): Promise<EngineProgram | null> {
  const program = await findEngineProgram("whisper");
  if (program) return program;
  // While developing, the search path may know it.
  return process.env.QUILLMARSH_DEV ? { path: "whisper-cli", libraryFolder: null } : null;
}

export async function getEngineStatus(): Promise<EngineStatus> {
  const program = await resolveWhisperBinary();
  if (program) return { available: true, binaryPath: program.path };
  const reason =
    process.platform === "linux"
      ? "Voice transcription is not yet bundled for Linux. Build the engine once with “npm run engines”."
      : "Voice transcription engine could not be located in this build. Build it once with “npm run engines”.";
  return { available: false, reason };
}

export function whisperEnv(
  { libraryFolder }: EngineProgram,
  platform: NodeJS.Platform = process.platform,
): NodeJS.ProcessEnv {
  // Without a folder of its own, as with the program from the search path, the transcriber gets
  // the environment unchanged.
  if (libraryFolder === null) return process.env;
  const folder = join(libraryFolder, "lib");
  const env = withLibraries(folder, { platform });
  if (platform !== "darwin") return env;
  // Added on macOS alone, on top of the library settings: it names the Metal backend for the
  // transcriber to load.
  return { ...env, GGML_BACKEND_PATH: join(folder, "libggml-metal.so") };
}
